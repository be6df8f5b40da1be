import { roundMoney } from './rounding';

/** How far an invoice may stray from its receipts, where the business sets nothing else. */
export const DEFAULT_MATCH_TOLERANCE_PCT = 2;
export const DEFAULT_MATCH_TOLERANCE_AMOUNT = 5;

/** A stored supplier invoice, or the screens' draft of one. */
export interface MatchableInvoice {
  receiptIds: readonly string[];
  totals: { total: number };
}

export interface MatchableReceipt {
  purchaseId: string;
  /** On receipts as the screens list them. */
  total?: number;
  totals?: { total: number };
}

export interface InvoiceMatch {
  status: 'no_receipts' | 'matched' | 'discrepancy';
  invoicedTotal: number;
  receivedTotal: number;
  /** Received less invoiced: negative when the invoice asks for more than came. */
  delta: number;
  tolerance: number;
}

/** Compares an invoice's total with that of its receipts; the wider of the two tolerances counts. */
export function computeInvoiceMatch(
  invoice: MatchableInvoice,
  receipts: readonly MatchableReceipt[],
  tolerancePct: number = DEFAULT_MATCH_TOLERANCE_PCT,
  toleranceAmount: number = DEFAULT_MATCH_TOLERANCE_AMOUNT,
): InvoiceMatch {
  const invoicedTotal = roundMoney(invoice.totals.total);
  if (invoice.receiptIds.length === 0) {
    return { status: 'no_receipts', invoicedTotal, receivedTotal: 0, delta: roundMoney(-invoicedTotal), tolerance: 0 };
  }
  const receivedTotal = roundMoney(
    receipts
      .filter(({ purchaseId }) => invoice.receiptIds.includes(purchaseId))
      .reduce((sum, { total, totals }) => sum + (total ?? totals?.total ?? 0), 0),
  );
  const delta = roundMoney(receivedTotal - invoicedTotal);
  const tolerance = roundMoney(Math.max((Math.max(tolerancePct, 0) / 100) * invoicedTotal, toleranceAmount, 0));
  const status = Math.abs(delta) <= tolerance ? 'matched' : 'discrepancy';
  return { status, invoicedTotal, receivedTotal, delta, tolerance };
}
