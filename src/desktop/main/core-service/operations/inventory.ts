import type { Asynchronous } from '../../../../core/types/operations/form';
import type { InventoryOperations } from '../../../../core/types/operations/inventory';
import type { UnitTrace } from '../../../../core/types/serials';
import type { StockMovementReadModel } from '../../../../core/types/stock';
import { heldGoods } from '../../../../core/use-cases/restock/store-restock';
import {
  getStockCosts,
  listExpiringLots,
  listInventory,
  listInventoryLayers,
  listStockMovements,
} from '../../../../core/use-cases/stock/inventory-views';
import { recordStockEntry, recordStockExit } from '../../../../core/use-cases/stock/stock-entries';
import { suggestStorageLocations } from '../../../../core/use-cases/stock/storage-suggestions';
import {
  buscarPorSerie,
  getDocumentTracking,
  revisarSeries,
  traceOrigin,
} from '../../../../core/use-cases/stock/unit-views';
import type { CoreService } from '../core-service';
import { actorQuery, heavyTenantQuery, signed, storeRead, tenantQuery } from '../forms';
import { keptAnswer } from '../kept-answer';

export const inventory = (service: CoreService): Asynchronous<InventoryOperations> => {
  const movementsOf = movementsForBurst(service);
  return {
    listInventory: tenantQuery(service, (core, tenantId, locationId?: string, productId?: string) =>
      listInventory(core, tenantId, { locationId, productId, usualLocationId: service.locationId }),
    ),
    listExpiringLots: tenantQuery(service, listExpiringLots),
    listInventoryLayers: tenantQuery(service, listInventoryLayers),
    getStockCosts: tenantQuery(service, getStockCosts),
    listStockMovements: tenantQuery(service, listStockMovements),
    getProductLedger: heavyTenantQuery(service, 'getProductLedger'),
    listStockCommitments: tenantQuery(service, async (core, tenantId) => [
      ...(await heldGoods(core, tenantId)).values(),
    ]),
    async recordStockEntry(entry) {
      const locationId = service.requireBoundLocation();
      const complete = await signed(service, { ...entry, locationId });
      return (await recordStockEntry(service.requireContext(), complete)).balance;
    },
    async recordStockExit(exit) {
      const locationId = exit.locationId || service.requireBoundLocation();
      const complete = await signed(service, { ...exit, locationId });
      return (await recordStockExit(service.requireContext(), complete)).balance;
    },
    suggestStorageLocations: actorQuery(service, suggestStorageLocations),

    findBySerial: storeRead(service, buscarPorSerie),
    traceOrigin: tenantQuery(service, async (core, tenantId, productId: string, unit?: UnitTrace) =>
      traceOrigin(core, tenantId, await movementsOf(productId), productId, unit),
    ),
    getUnitHistory: heavyTenantQuery(service, 'getUnitHistory'),
    listSerialRegistry: heavyTenantQuery(service, 'listSerialRegistry'),
    revisarSeries: tenantQuery(service, revisarSeries),
    getDocumentTracking: tenantQuery(service, getDocumentTracking),
  };
};

/**
 * The product screen asks for the origin of every serial number in stock at once. The movements are read once for all
 * these questions.
 */
function movementsForBurst(service: CoreService) {
  const kept = keptAnswer<StockMovementReadModel[]>();
  return (productId: string) => {
    const { tenantId } = service;
    const { readModelStore: store } = service.requireContext();
    return kept([tenantId, productId, store.stockChangesSince().revision], () =>
      store.listStockMovementsByProduct(tenantId, productId),
    );
  };
}
