import type { SaleAdvance, SaleLine, SaleReadModel } from '../../types/sales';
import type { StockCommitment } from '../../types/stock';
import { DAY_MS } from '../calendar';
import { positionKey } from '../quantity-map';

/** Days that a layaway holds its goods after its last advance, unless the sale or the business says otherwise. */
export const DEFAULT_LAYAWAY_DAYS = 30;

export const commitmentKey = positionKey;

type LaidAway = Pick<SaleReadModel, 'layawayDays'> & { advances?: readonly Pick<SaleAdvance, 'at'>[] };

/**
 * The latest time that can be written. A mistyped term may lead beyond it, and that must not stop every sale that looks
 * for free stock.
 */
const LAST_MOMENT = Date.parse('9999-12-31T23:59:59.999Z');

/** Until when a layaway holds its goods; null without advances or without an end. */
export function layawayDueDate(sale: LaidAway, defaultDays = DEFAULT_LAYAWAY_DAYS): string | null {
  const last = sale.advances?.at(-1);
  const days = sale.layawayDays ?? defaultDays;
  if (!last || days <= 0) return null;
  const due = Date.parse(last.at) + days * DAY_MS;
  return due < LAST_MOMENT ? new Date(due).toISOString() : null;
}

type HoldingSale = LaidAway & Pick<SaleReadModel, 'status' | 'deliveryStatus'>;

/**
 * Whether a sale holds goods: they are paid but not yet delivered, or set aside with an advance whose term hasn't
 * ended.
 */
export function saleHoldsStock(sale: HoldingSale, atISO: string, defaultDays = DEFAULT_LAYAWAY_DAYS) {
  if (sale.status === 'paid') return sale.deliveryStatus === 'pending' || sale.deliveryStatus === 'partial';
  if (sale.status !== 'open' || !sale.advances?.length) return false;
  const due = layawayDueDate(sale, defaultDays);
  return due === null || Date.parse(atISO) <= Date.parse(due);
}

/**
 * Since when a sale holds its goods: since its first advance, or since its payment if it has none. Null if it holds
 * none, like a layaway after its term or a sale that is just being paid in one go.
 */
export function heldSince(sale: SaleReadModel, atISO: string, defaultDays = DEFAULT_LAYAWAY_DAYS): string | null {
  const owed = sale.deliveryStatus === 'pending' || sale.deliveryStatus === 'partial';
  const paidAt = sale.status === 'paid' && owed ? sale.payments.at(-1)?.at : undefined;
  const laidAway: HoldingSale = { ...sale, status: 'open' };
  if (saleHoldsStock(laidAway, paidAt ?? atISO, defaultDays)) return sale.advances?.[0]?.at ?? null;
  return paidAt ?? null;
}

/** The sales that get their goods before this one, because they have held them for longer. */
export function claimsBefore(
  sale: SaleReadModel,
  holding: readonly SaleReadModel[],
  atISO: string,
  defaultDays = DEFAULT_LAYAWAY_DAYS,
): SaleReadModel[] {
  const own = heldSince(sale, atISO, defaultDays);
  return holding.filter((other) => {
    if (other.saleId === sale.saleId || !saleHoldsStock(other, atISO, defaultDays)) return false;
    const since = heldSince(other, atISO, defaultDays) ?? '';
    return own === null || since < own || (since === own && other.saleId < sale.saleId);
  });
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
  { layawayDays = DEFAULT_LAYAWAY_DAYS }: { layawayDays?: number } = {},
): Map<string, StockCommitment> {
  const commitments = new Map<string, StockCommitment>();
  for (const sale of sales) {
    if (!saleHoldsStock(sale, nowISO, layawayDays)) continue;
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
