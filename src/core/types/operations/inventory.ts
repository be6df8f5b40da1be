import type {
  ExpiringLotRow,
  InventoryRow,
  OpenLayerRow,
  ProductLedgerQuery,
  ProductLedgerView,
  SerialRegistryEntry,
  SerialSeenBefore,
  StockCosts,
  StockCostsQuery,
  StockMovementRow,
  UnitHistoryView,
  UnitOrigin,
} from '../inventory-views';
import type { DocumentSlice, SerialPlace, UnitTrace } from '../serials';
import type { StockBalanceReadModel, StockCommitment } from '../stock';
import type { RecordStockEntry, RecordStockExit } from '../stock-entries';
import type { StorageSuggestions, StorageSuggestionsQuery } from '../storage-suggestions';
import type { PackingTable, Request } from './form';

/** What is in stock, how it came there and where it went. */
export interface InventoryOperations {
  /**
   * Sorted by name. Without a location: everywhere. If one product is asked for, it is listed even if it is inactive.
   */
  listInventory(locationId?: string, productId?: string): InventoryRow[];
  /** Soonest first, expired goods included. */
  listExpiringLots(): ExpiringLotRow[];
  /** Oldest first. */
  listInventoryLayers(productId: string): OpenLayerRow[];
  /** What a base unit of the goods in stock cost. */
  getStockCosts(query: StockCostsQuery): StockCosts;
  /** Newest first; ten unless `limit` says otherwise, fifty at most. */
  listStockMovements(productId: string, limit?: number): StockMovementRow[];
  getProductLedger(productId: string, query?: ProductLedgerQuery): ProductLedgerView;
  listStockCommitments(): StockCommitment[];
  recordStockEntry(entry: Request<RecordStockEntry, 'locationId'>): StockBalanceReadModel;
  /** Without a location: from the terminal's own. */
  recordStockExit(exit: Request<RecordStockExit, 'locationId'> & { locationId?: string }): StockBalanceReadModel;
  suggestStorageLocations(query: Request<StorageSuggestionsQuery>): StorageSuggestions;

  findBySerial(serial: string, locationId?: string): SerialPlace | null;
  traceOrigin(productId: string, unit?: UnitTrace): UnitOrigin | null;
  getUnitHistory(productId: string, unit?: UnitTrace & { layerId?: string }): UnitHistoryView;
  listSerialRegistry(productId?: string): SerialRegistryEntry[];
  /** Which of the serials were here before and have left. */
  revisarSeries(productId: string, series: string[]): SerialSeenBefore[];
  /** What a document moved, lot by lot. */
  getDocumentTracking(sourceId: string, direccion: 'in' | 'out'): DocumentSlice[];
}

export const inventoryOperations: PackingTable<InventoryOperations> = {
  listInventory: ['locationId', 'productId'],
  listExpiringLots: 'none',
  listInventoryLayers: 'given',
  getStockCosts: 'given',
  listStockMovements: ['productId', 'limit'],
  getProductLedger: ['productId', '...'],
  listStockCommitments: 'none',
  recordStockEntry: 'given',
  recordStockExit: 'given',
  suggestStorageLocations: 'given',
  findBySerial: ['serial', 'locationId'],
  traceOrigin: ['productId', '...'],
  getUnitHistory: ['productId', '...'],
  listSerialRegistry: ['productId'],
  revisarSeries: ['productId', 'series'],
  getDocumentTracking: ['sourceId', 'direccion'],
};
