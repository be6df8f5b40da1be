import type { ProductLedger, ProductLedgerOptions, ProductLedgerRow } from './kardex';
import type { LocationReadModel } from './locations';
import type { PurchaseReadModel } from './purchases';
import type { DocumentKind, PurchaseOriginTrace, SerialRegistryRow, UnitHistory, UnitHistoryStep } from './serials';
import type { InventoryLayerReadModel, StockMovementReadModel, StockOwnership, StockSourceType } from './stock';
import type { SupplierReturnResolution } from './supplier-returns';
import type { TransferReadModel } from './transfers';

/** The document behind an entry or a movement, where one is known. */
interface DocumentLabel {
  documentNumber?: string;
  docKind?: DocumentKind;
}

/** One product at one location; owned and consigned goods have a row each. */
export interface InventoryRow {
  productId: string;
  sku: string;
  name: string;
  /** Its name. */
  category?: string;
  locationId: string;
  ownership: StockOwnership;
  quantity: number;
}

/** Goods that expire within a month, or already have. */
export interface ExpiringLotRow
  extends Pick<InventoryLayerReadModel, 'layerId' | 'productId' | 'locationId' | 'lotCode'> {
  sku: string;
  name: string;
  expiresAt: string;
  remainingQuantity: number;
}

/** Goods of one entry that are still there. */
export interface OpenLayerRow
  extends Pick<
    InventoryLayerReadModel,
    'layerId' | 'locationId' | 'ownership' | 'lotCode' | 'expiresAt' | 'serialNumbers' | 'remainingQuantity'
  > {
  originSourceType?: StockSourceType;
  effectiveAt?: string;
  originDocumentNumber?: string;
  originDocKind?: DocumentKind;
}

export interface StockCostsQuery {
  productIds: string[];
  /** Where the goods lie; absent: everywhere. */
  locationIds?: string[];
}

/** The stored cost of a base unit, by product. Products that aren't in stock, or came without a price, are left out. */
export type StockCosts = Record<string, number>;

export type StockMovementRow = Pick<
  StockMovementReadModel,
  | 'movementId'
  | 'type'
  | 'quantity'
  | 'sourceType'
  | 'reason'
  | 'effectiveAt'
  | 'locationId'
  | 'lotCode'
  | 'serialNumbers'
>;

export interface ProductLedgerQuery extends ProductLedgerOptions {
  /**
   * Reads only this many of the newest movements, so that the screen shows something while years of them are still
   * being read. The quantities are right, but the values are summed only from the oldest of these rows on.
   */
  latest?: number;
  /** Returns only this many of the newest rows, but calculates them from the whole history. */
  maxRows?: number;
  /** Absent: every location. */
  locationId?: string;
  /** Also returns what each delivery costs by now, since its invoice may have come later. */
  withPrices?: boolean;
}

/** A movement with its document. A customer's return names the sale that it came from. */
export interface ProductLedgerViewRow
  extends ProductLedgerRow,
    DocumentLabel,
    /** Of a transfer: where it goes from and to. */
    Partial<Pick<TransferReadModel, 'sourceLocationId' | 'destinationLocationId'>> {
  /** If goods were sent back to a supplier: how the claim ended, once it has. */
  finalDelReclamo?: SupplierReturnResolution;
  /** Of a delivery, without its freight. */
  price?: Pick<InventoryLayerReadModel, 'unitCost' | 'grossUnitCost'>;
}

/** The kardex as the screen shows it. */
export interface ProductLedgerView extends Omit<ProductLedger, 'rows'> {
  rows: ProductLedgerViewRow[];
  /** Older rows were left out. `opening` is then the stock before the oldest row that is listed. */
  isCut?: boolean;
}

/** Where a unit, a lot or a product came from. */
export interface UnitOrigin extends Pick<PurchaseOriginTrace, 'at' | 'unitCost' | 'precision' | 'viaSupplierReturnId'> {
  /** Empty when the goods were never purchased. */
  purchaseId: string;
  internalNumber?: string;
  documentNumber?: string;
  supplierId?: string;
  supplierName?: string;
  /** How the goods last came in. */
  entrada?: { sourceType: StockSourceType; sourceId?: string; numero?: string; docKind?: DocumentKind };
}

export interface UnitHistoryView extends Omit<UnitHistory, 'pasos' | 'compra'> {
  compra?: PurchaseOriginTrace & Pick<PurchaseReadModel, 'internalNumber' | 'documentNumber'>;
  pasos: (UnitHistoryStep & DocumentLabel)[];
  /** Every location, also inactive ones. */
  locations: Pick<LocationReadModel, 'locationId' | 'name' | 'type'>[];
}

export interface SerialRegistryEntry extends SerialRegistryRow {
  productName: string;
  sku?: string;
  /** While the unit is in stock. */
  locationName?: string;
  lastDocumentNumber?: string;
  lastDocKind?: DocumentKind;
  entryDocumentNumber?: string;
  entryDocKind?: DocumentKind;
}

/** A serial number that was in stock before and has left. To enter it again may be a mistake. */
export interface SerialSeenBefore {
  serialNumber: string;
  ultimoAt: string;
  ultimoDocumento?: string;
  ultimoDocKind?: DocumentKind;
  ultimoSourceId?: string;
}
