import type { DocumentTotals, PricedPurchaseLine } from './purchases';

export type PurchaseOrderStatus = 'draft' | 'approved' | 'partially_received' | 'received' | 'cancelled';

export type PurchaseOrderLine = PricedPurchaseLine;

export interface PurchaseOrderReadModel {
  tenantId: string;
  purchaseOrderId: string;
  internalNumber: string;
  supplierId?: string;
  supplierName: string;
  documentNumber?: string;
  locationId?: string;
  expectedDate?: string;
  createdBy: string;
  terminalId: string;
  createdAt: string;
  status: PurchaseOrderStatus;
  items: PurchaseOrderLine[];
  totals: DocumentTotals;
  approvedAt?: string;
  /** Closed without waiting for the rest. */
  closedShort?: { at: string; by: string; reason: string };
}

/** What of one line is still to come, in base units. */
export interface OrderPendingLine {
  productId: string;
  sku: string;
  name: string;
  ordered: number;
  received: number;
  pending: number;
  /** Per base unit. */
  unitCost: number;
}

export interface OrderPending {
  purchaseOrderId: string;
  status: 'pending' | 'partial' | 'complete';
  lines: OrderPendingLine[];
  pendingLines: OrderPendingLine[];
  totalPending: number;
}
