import type { ReturnsReport, ReturnsReportGroup, SaleReturnLine, SaleReturnReadModel } from '../../types/returns';
import { RETURN_REASONS, refundsOf } from '../documents/sale-returns';
import { roundMoney, roundQuantity, sumMoney } from '../rounding';

const WITHOUT_REASON = 'sin_motivo';

const reasonLabel = (key: string) => {
  if (key === WITHOUT_REASON) return 'Sin motivo';
  return Object.entries(RETURN_REASONS).find(([code]) => code === key)?.[1].label ?? key;
};

/** What the units that went to the damaged goods had cost. */
export const damagedCostOf = ({ restocked, restockUnitCost, baseQuantity }: SaleReturnLine) =>
  restocked === false ? restockUnitCost * baseQuantity : 0;

type Sums = Pick<ReturnsReportGroup, 'quantity' | 'damagedQuantity' | 'damagedCost'>;

const noSums = { quantity: 0, damagedQuantity: 0, damagedCost: 0 };

function addLine(sums: Sums, line: SaleReturnLine) {
  sums.quantity = roundQuantity(sums.quantity + line.quantity);
  sums.damagedQuantity = roundQuantity(sums.damagedQuantity + (line.restocked === false ? line.quantity : 0));
  sums.damagedCost = roundQuantity(sums.damagedCost + damagedCostOf(line));
}

/** What the shop kept of a return's credit. Older returns don't store it: for them it is what wasn't paid out. */
function feeOf(made: SaleReturnReadModel) {
  if (made.restockingFee !== undefined) return made.restockingFee;
  const refunds = refundsOf(made);
  const refunded = sumMoney(refunds.map(({ amount }) => amount));
  return refunds.length > 0 ? Math.max(0, roundMoney(made.totals.total - refunded)) : 0;
}

/** What came back, by product and by reason; what came back damaged first. */
export function computeReturnsReport(returns: readonly SaleReturnReadModel[]): ReturnsReport {
  const byProduct = new Map<string, ReturnsReportGroup>();
  const byReason = new Map<string, ReturnsReportGroup>();
  const totals = { ...noSums, returns: returns.length, creditTotal: 0, restockingFees: 0 };
  const add = (groups: Map<string, ReturnsReportGroup>, names: Pick<ReturnsReportGroup, 'key' | 'label' | 'sku'>) => {
    const group = groups.get(names.key) ?? { ...names, ...noSums, creditTotal: 0 };
    groups.set(names.key, group);
    return group;
  };
  for (const made of returns) {
    for (const line of made.items) {
      const reason = line.reasonCode ?? made.reasonCode ?? WITHOUT_REASON;
      const ofProduct = add(byProduct, { key: line.productId, label: line.name, sku: line.sku });
      const ofReason = add(byReason, { key: reason, label: reasonLabel(reason) });
      for (const group of [ofProduct, ofReason]) {
        addLine(group, line);
        group.creditTotal = roundMoney(group.creditTotal + line.lineTotal);
      }
      addLine(totals, line);
    }
    totals.creditTotal = roundMoney(totals.creditTotal + made.totals.total);
    totals.restockingFees = roundMoney(totals.restockingFees + feeOf(made));
  }
  const sorted = (groups: Map<string, ReturnsReportGroup>) =>
    [...groups.values()].sort(
      (one, other) => other.damagedQuantity - one.damagedQuantity || other.quantity - one.quantity,
    );
  return { byProduct: sorted(byProduct), byReason: sorted(byReason), totals };
}
