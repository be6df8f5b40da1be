import type { AdjustmentReadModel } from './adjustments';
import type { PurchaseReadModel } from './purchases';
import type { SaleReturnReadModel } from './returns';
import type { SaleReadModel } from './sales';
import type { StockMovementReadModel, StockMovementType, StockSourceType } from './stock';
import type { SupplierReturnView } from './supplier-returns';
import type { TransferReadModel } from './transfers';

export type DocumentKind = 'venta' | 'devolucion' | 'compra' | 'transferencia' | 'ajuste' | 'devolucion-proveedor';

/** The document behind a movement. */
export interface DocumentRef {
  number: string;
  kind: DocumentKind;
}

/** Documents of every kind, without their lines. */
export interface DocumentHeads {
  ventas: Omit<SaleReadModel, 'items'>[];
  devoluciones: Omit<SaleReturnReadModel, 'items'>[];
  compras: Omit<PurchaseReadModel, 'items'>[];
  traslados: Omit<TransferReadModel, 'lines'>[];
  ajustes: Omit<AdjustmentReadModel, 'items'>[];
  devolucionesProveedor: Omit<SupplierReturnView, 'items'>[];
}

/** How one unit, or one lot, is named. */
export interface UnitTrace {
  serialNumber?: string;
  lotCode?: string;
}

/** A serial number that was in stock at some time, with how it came in and what happened to it last. */
export interface SerialRegistryRow {
  /** As it was first written. */
  serialNumber: string;
  productId: string;
  estado: 'en_stock' | 'fuera';
  /** While it is in stock. */
  locationId?: string;
  entrada: { at: string; sourceType: StockSourceType; sourceId?: string };
  ultimo: { at: string; sourceType: StockSourceType; type: StockMovementType; sourceId?: string };
  /** Movements that carry the serial. */
  pasos: number;
}

export interface SerialPlace {
  productId: string;
  locationId: string;
  serialNumber: string;
}

/** The purchase that a unit came from. */
export interface PurchaseOriginTrace {
  purchaseId: string;
  movementId: string;
  at: string;
  unitCost?: number;
  /** "approximate": no unit was named, so this is the product's latest purchase. */
  precision: 'exact' | 'approximate';
  /** The supplier sent the unit in exchange for one of that purchase. */
  viaSupplierReturnId?: string;
}

export interface UnitEntry {
  movementId: string;
  sourceType: StockSourceType;
  sourceId?: string;
  at: string;
}

export interface UnitHistoryStep
  extends Pick<
    StockMovementReadModel,
    'movementId' | 'type' | 'sourceType' | 'locationId' | 'quantity' | 'unitCost' | 'lotCode' | 'serialNumbers'
  > {
  at: string;
  sourceId?: string;
}

export interface UnitHistory {
  /** What the history follows: one unit, a lot, one batch of goods, or the whole product. */
  grano: 'serial' | 'lot' | 'layer' | 'product';
  compra?: PurchaseOriginTrace;
  /** Oldest first. */
  pasos: UnitHistoryStep[];
}

/** What a document moved of one product and lot. */
export interface DocumentSlice {
  productId: string;
  quantity: number;
  lotCode?: string;
  expiresAt?: string;
  serialNumbers?: string[];
}
