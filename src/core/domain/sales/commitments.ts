import type { SaleAdvance, SaleLine, SaleReadModel } from '../../types/sales';
import type { StockCommitment } from '../../types/stock';

const DAY_MS = 86_400_000;

/** Days that a layaway holds its goods after its last advance, unless the sale or the business says otherwise. */
export const DEFAULT_LAYAWAY_DAYS = 30;

export const commitmentKey = (productId: string, locationId: string) => `${productId}|${locationId}`;

type LaidAway = Pick<SaleReadModel, 'layawayDays'> & { advances?: readonly Pick<SaleAdvance, 'at'>[] };

/** Until when a layaway holds its goods; null without advances or without an end. */
export function layawayDueDate(sale: LaidAway, defaultDays = DEFAULT_LAYAWAY_DAYS): string | null {
  const last = sale.advances?.at(-1);
  const days = sale.layawayDays ?? defaultDays;
  return last && days > 0 ? new Date(Date.parse(last.at) + days * DAY_MS).toISOString() : null;
}

type HoldingSale = LaidAway & Pick<SaleReadModel, 'status' | 'deliveryStatus'>;

/** Goods paid but not yet delivered, or set aside with an advance whose term still runs. */
export function saleHoldsStock(sale: HoldingSale, atISO: string, defaultDays = DEFAULT_LAYAWAY_DAYS) {
  if (sale.status === 'paid') return sale.deliveryStatus === 'pending' || sale.deliveryStatus === 'partial';
  if (sale.status !== 'open' || !sale.advances?.length) return false;
  const due = layawayDueDate(sale, defaultDays);
  return due === null || Date.parse(atISO) <= Date.parse(due);
}

type CommittedLine = Pick<SaleLine, 'quantity' | 'deliveredQuantity'> &
  Partial<Pick<SaleLine, 'baseQuantity' | 'conversionFactor'>>;

/** In base units, as stock is counted. */
const undelivered = (line: CommittedLine) =>
  (line.baseQuantity ?? line.quantity * (line.conversionFactor ?? 1)) - (line.deliveredQuantity ?? 0);

/** What sales have already claimed of the stock, by product and location. */
export function computeCommitments(
  sales: readonly SaleReadModel[],
  nowISO: string,
  { layawayDays = DEFAULT_LAYAWAY_DAYS, excludeSaleId }: { layawayDays?: number; excludeSaleId?: string } = {},
): Map<string, StockCommitment> {
  const commitments = new Map<string, StockCommitment>();
  for (const sale of sales) {
    if (sale.saleId === excludeSaleId || !saleHoldsStock(sale, nowISO, layawayDays)) continue;
    for (const line of sale.items) {
      const quantity = undelivered(line);
      if (!(quantity > 0)) continue;
      const { productId } = line;
      const { saleId, locationId } = sale;
      const key = commitmentKey(productId, locationId);
      const commitment = commitments.get(key) ?? { productId, locationId, quantity: 0, sales: [] };
      commitments.set(key, commitment);
      commitment.quantity += quantity;
      const own = commitment.sales.find((holding) => holding.saleId === saleId);
      if (own) own.quantity += quantity;
      else commitment.sales.push({ saleId, quantity });
    }
  }
  return commitments;
}

export const availableQuantity = (onHand: number, committed: number) => Math.max(0, onHand - Math.max(0, committed));
