import type { StockMovementReadModel, StockSourceType } from './stock';

/** One movement, or all movements of a document line whose goods left several layers. */
export interface ProductLedgerRow
  extends Pick<
    StockMovementReadModel,
    | 'movementId'
    | 'type'
    | 'quantity'
    | 'sourceType'
    | 'sourceId'
    | 'sourceLineId'
    | 'reason'
    | 'effectiveAt'
    | 'locationId'
    | 'lotCode'
    | 'serialNumbers'
    | 'createdBy'
  > {
  balanceAfter: number;
  /** Absent on rows that only change the value. */
  unitCost?: number;
  /** Money of the row, unsigned. */
  value: number;
  balanceValue: number;
  /** Only while something is on hand. */
  balanceUnitCost?: number;
  grossUnitCost?: number;
  /** Only while something is on hand and what was paid for it is known. */
  balanceGrossUnitCost?: number;
}

export interface ProductLedgerOptions {
  /** "YYYY-MM-DD", like `to`. The days are those of UTC. */
  from?: string;
  to?: string;
  sourceType?: StockSourceType;
  /**
   * Whether the movements of one document line become one row; absent: true. The cost in such a row is rounded to the
   * cent, so calculations should ask for the single movements.
   */
  consolidateLayers?: boolean;
}

/** The kardex of one product. */
export interface ProductLedger {
  /** Newest first. */
  rows: ProductLedgerRow[];
  /** Quantity and value before the first row shown. */
  opening: number;
  openingValue: number;
}
