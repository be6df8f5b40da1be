import type { CommandBase } from './actor';
import type { DocumentTotals, PricedPurchaseLine, PurchaseLineInput } from './purchases';

export type PurchaseOrderStatus = 'draft' | 'approved' | 'partially_received' | 'received' | 'cancelled';

export interface PurchaseOrderLine extends PricedPurchaseLine {
  /** Set for a line that was added on its own, since two terminals may each have added one. */
  lineId?: string;
}

export interface PurchaseOrderReadModel {
  tenantId: string;
  purchaseOrderId: string;
  internalNumber: string;
  /** Absent for a supplier who isn't on record. */
  supplierId?: string;
  supplierName: string;
  /** The supplier's reference. */
  documentNumber?: string;
  /** Where the goods are to arrive. */
  locationId?: string;
  /** "YYYY-MM-DD". */
  expectedDate?: string;
  createdBy: string;
  terminalId: string;
  createdAt: string;
  status: PurchaseOrderStatus;
  items: PurchaseOrderLine[];
  totals: DocumentTotals;
  approvedAt?: string;
  /**
   * Somebody cancelled it. If goods had already come for it and that person's till didn't know, the order goes on
   * nevertheless.
   */
  calledOff?: true;
  /** Closed without waiting for the rest. The status stays as it was. */
  closedShort?: { at: string; by: string; reason: string };
}

/**
 * How much of one line of an order is still to come, in base units. The lines have the same order as on the document.
 */
export interface OrderPendingLine
  extends Pick<PurchaseOrderLine, 'productId' | 'sku' | 'name' | 'unitCode' | 'conversionFactor'> {
  ordered: number;
  received: number;
  pending: number;
  /** Per base unit. */
  unitCost: number;
  /** The same with IGV. */
  grossUnitCost: number;
}

export interface OrderPending {
  purchaseOrderId: string;
  status: 'pending' | 'partial' | 'complete';
  lines: OrderPendingLine[];
  pendingLines: OrderPendingLine[];
  totalPending: number;
}

export interface CreatePurchaseOrder extends CommandBase {
  terminalSeries?: string;
  supplierId?: string;
  supplierName: string;
  documentNumber?: string;
  locationId?: string;
  expectedDate?: string;
}

/** The lines replace the stored ones. A header field left out keeps its value, an empty one removes it. */
export interface UpdatePurchaseOrder extends CommandBase {
  purchaseOrderId: string;
  supplierId?: string;
  supplierName?: string;
  locationId?: string;
  expectedDate?: string;
  items: PurchaseLineInput[];
}

export interface AddPurchaseOrderItem extends CommandBase {
  purchaseOrderId: string;
  item: PurchaseLineInput;
}

/** Cancels an order, or closes it without waiting for the rest. */
export interface EndPurchaseOrder extends CommandBase {
  purchaseOrderId: string;
  reason: string;
}

/** An order without its lines. */
export interface PurchaseOrderHead extends Omit<PurchaseOrderReadModel, 'items'> {
  itemCount: number;
}

/** An order as the lists show it. */
export interface PurchaseOrderRow extends PurchaseOrderHead {
  /** Whether its goods have arrived. */
  received: OrderPending['status'];
}

/** Which whole orders a screen needs: some by their ids, or all that still expect goods. */
export type PurchaseOrderFilter = { purchaseOrderIds: string[] } | { underWay: true };
