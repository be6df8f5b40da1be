import type { DepositoDetraccion, FiscalDocument } from './fiscal';
import type { CustomerSnapshot, SaleAdvance, SaleLine, SalePayment, SaleReadModel, SaleTotals } from './sales';

/**
 * What the events of a sale carry, by their type. The fields that end in `Seq` are the counter values from which its
 * documents got their numbers: a terminal that takes over the series goes on from there.
 */
export interface SaleEvents {
  SaleCreated: { sale: SaleReadModel; orderSeq: number };
  SaleItemsUpdated: {
    saleId: string;
    items: SaleLine[];
    totals: SaleTotals;
    customerId: string | null;
    customerSnapshot: CustomerSnapshot | null;
  };
  /** The goods that left and the store credit that was spent have events of their own. */
  SalePaymentAdded: {
    sale: SaleReadModel;
    documentSeq?: number;
    advanceSeq?: number;
    fiscalSeq?: number;
    /** An administrator let the customer pass their credit limit. */
    creditOverride?: boolean;
  };
  SaleDelivered: Required<Pick<SaleReadModel, 'saleId' | 'deliveryStatus' | 'items' | 'costOfGoodsSold'>> & {
    deliveredAt: string;
  };
  /** The event's actor voided it, at the event's time. */
  SaleVoided: {
    saleId: string;
    reason: string;
    /** This and `answered` are as in `SaleVoid`. */
    paid?: number;
    answered?: string[];
    /** Those that it gave back. */
    payments?: SalePayment[];
  };
  SalePaymentMethodCorrected: { saleId: string; payments: SalePayment[] };
  SaleInvoiced: { saleId: string; fiscal: FiscalDocument };
  SaleAdvanceInvoiced: { saleId: string; advanceId: string; fiscal: FiscalDocument; advances: SaleAdvance[] };
  SaleLayawayExtended: { saleId: string; layawayDays: number; previousDays: number | null };
  SaleDetractionDeposited: { saleId: string; deposito: DepositoDetraccion };
  /** The cost of its goods was calculated again. */
  SaleRevalued: { runId: string; saleId: string; previousCost: number; nextCost: number };
}
