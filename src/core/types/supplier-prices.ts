import type { PurchaseReadModel } from './purchases';

/** What one supplier charges for one product, per base unit, according to the receptions. */
export interface SupplierQuote {
  /** Absent for goods received without a named supplier. */
  supplierId?: string;
  supplierName: string;
  /** Net of IGV, at the latest purchase. */
  lastUnitCost: number;
  /** With IGV. */
  lastPaidUnitCost: number;
  /** What the goods really cost this business: without IGV if it gets the IGV back, otherwise with it. */
  lastRealUnitCost: number;
  /** Net, weighted by quantity. */
  avgUnitCost: number;
  lastPurchaseAt: string;
  purchaseCount: number;
  /** The latest purchase still waits for its invoice. */
  lastIsProvisional: boolean;
}

export interface ProductPriceRow {
  productId: string;
  /** The cheapest first. */
  quotes: SupplierQuote[];
  best: SupplierQuote;
}

/** Some products with all their quotes, or one supplier's own quotes. */
export type SupplierPricesQuery = { productIds: string[] } | { supplierId: string };

/** One reception of a product; costs are net of IGV. */
export interface ProductPurchase extends Pick<PurchaseReadModel, 'purchaseId' | 'status'> {
  documentNumber?: string;
  internalNumber?: string;
  date: string;
  /** In base units, as all quantities here. */
  quantity: number;
  unitCost: number;
  /** With IGV. */
  paidUnitCost: number;
  lineTotal: number;
  /** Of the whole reception, IGV included. */
  total: number;
  provisional: boolean;
}

/** What was bought of one product from one supplier. */
export interface ProductSupplierSummary {
  supplierId?: string;
  supplierName: string;
  /** Newest first. */
  purchases: ProductPurchase[];
  purchaseCount: number;
  totalQuantity: number;
  totalCost: number;
  averageUnitCost: number;
  lastPurchaseAt: string;
  lastUnitCost: number;
}
