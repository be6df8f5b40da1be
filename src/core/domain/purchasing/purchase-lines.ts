import type { DocumentTotals, PricedPurchaseLine, PurchaseLineInput } from '../../types/purchases';
import { roundTo } from '../rounding';
import { totalsOf } from '../sales/sale-model';
import { splitLineTax, storedCostFromGross } from '../tax';

/**
 * A purchased line as it is stored. Unit costs are not rounded: 12 boxes at 8.4746 must come to 101.69, as the
 * supplier's paper says.
 */
export function pricePurchaseLine<Line extends PurchaseLineInput>(line: Line): Line & PricedPurchaseLine {
  const { quantity, taxRate, costIncludesTax = false, conversionFactor = 1 } = line;
  const unitCost = storedCostFromGross(line.unitCost, taxRate, costIncludesTax);
  return {
    ...line,
    unitCost,
    costIncludesTax: false,
    baseUnitCode: line.baseUnitCode?.trim() || line.unitCode,
    conversionFactor,
    baseQuantity: roundTo(quantity * conversionFactor, 2),
    baseUnitCost: unitCost / conversionFactor,
    ...splitLineTax(quantity, line.unitCost, taxRate, costIncludesTax),
  };
}

/** What was paid per base unit, IGV included. */
export const grossUnitCostOf = ({
  lineTotal,
  baseQuantity,
}: Pick<PricedPurchaseLine, 'lineTotal' | 'baseQuantity'>): number | undefined =>
  baseQuantity > 0 ? lineTotal / baseQuantity : undefined;

/** What the goods of a received line cost per base unit, without IGV and as paid. */
export const unitCostsOf = (line: PricedPurchaseLine) => ({
  unitCost: line.baseUnitCost,
  grossUnitCost: grossUnitCostOf(line),
});

/** Totals of a purchase while it is being typed; what isn't filled in yet counts 0. */
export const computePurchaseDraftTotals = (
  lines: readonly Partial<Pick<PurchaseLineInput, 'quantity' | 'unitCost' | 'taxRate' | 'costIncludesTax'>>[],
): DocumentTotals =>
  totalsOf(
    lines.map(({ quantity = 0, unitCost = 0, taxRate = 0, costIncludesTax = false }) =>
      splitLineTax(quantity, unitCost, taxRate, costIncludesTax),
    ),
  );
