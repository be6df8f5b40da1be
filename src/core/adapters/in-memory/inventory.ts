import { newestFirst, oldestFirst } from '../../domain/text';
import type { AdjustmentReadModel } from '../../types/adjustments';
import type { InterSiteSettlement } from '../../types/inter-site';
import type { InventoryTakeReadModel } from '../../types/inventory-takes';
import type { FocusedReads, InventoryRecords } from '../../types/read-model-store';
import type {
  CostVarianceReadModel,
  InventoryLayerReadModel,
  StockBalanceReadModel,
  StockMovementReadModel,
} from '../../types/stock';
import type { TransferReadModel } from '../../types/transfers';
import { type Order, shelf } from './shelf';

/** The order in which goods leave. */
const leaving: Order<InventoryLayerReadModel> = (one, other) =>
  oldestFirst('effectiveAt')(one, other) || oldestFirst('createdAt')(one, other);

export function inventoryRecords(): InventoryRecords &
  Pick<FocusedReads, 'getStockMovementById' | 'listStockBalances' | 'listStockBalancesByProduct'> {
  const movements = shelf<StockMovementReadModel>((movement) => movement.movementId);
  const variances = shelf<CostVarianceReadModel>((variance) => variance.varianceId);
  const balances = shelf<StockBalanceReadModel>((balance) =>
    JSON.stringify([
      balance.tenantId,
      balance.productId,
      balance.locationId,
      balance.ownership,
      balance.consignmentAgreementId ?? '',
    ]),
  );
  const layers = shelf<InventoryLayerReadModel>((layer) => layer.layerId);
  const adjustments = shelf<AdjustmentReadModel>((adjustment) => adjustment.adjustmentId);
  const takes = shelf<InventoryTakeReadModel>((take) => take.takeId);
  const transfers = shelf<TransferReadModel>((transfer) => transfer.transferId);
  const settlements = shelf<InterSiteSettlement>((settlement) => settlement.settlementId);

  return {
    appendStockMovements: async (added) => {
      for (const movement of added) if (!(await movements.get(movement.movementId))) await movements.save(movement);
    },
    replaceStockMovement: movements.save,
    getStockMovementById: movements.get,
    listStockMovements: movements.list(newestFirst('createdAt')),
    hasStockMovements: async (tenantId) => movements.all().some((movement) => movement.tenantId === tenantId),
    listStockMovementsSince: async (tenantId, locationId, since) =>
      movements.select(
        tenantId,
        (movement) => movement.locationId === locationId && movement.createdAt >= since,
        oldestFirst('createdAt'),
      ),

    getStockBalance: (tenantId, productId, locationId, ownership = 'owned', agreementId = '') =>
      balances.get(JSON.stringify([tenantId, productId, locationId, ownership, agreementId])),
    listStockBalances: balances.list(),
    listStockBalancesByProduct: async (tenantId, productId) =>
      balances.select(tenantId, (balance) => balance.productId === productId),
    listStockBalancesByProductLocation: async (tenantId, productId, locationId) =>
      balances.select(tenantId, (balance) => balance.productId === productId && balance.locationId === locationId),
    listStockBalancesByLocation: async (tenantId, locationId) =>
      balances.select(tenantId, (balance) => balance.locationId === locationId),
    saveStockBalance: balances.save,

    saveInventoryLayer: layers.save,
    getInventoryLayerById: layers.get,
    listInventoryLayersByProductLocation: async (tenantId, productId, locationId, ownership, agreementId, openOnly) =>
      layers.select(
        tenantId,
        (layer) =>
          layer.productId === productId &&
          layer.locationId === locationId &&
          (!ownership || layer.ownership === ownership) &&
          (agreementId == null || layer.consignmentAgreementId === agreementId) &&
          (!openOnly || layer.status === 'open'),
        leaving,
      ),
    listInventoryLayers: layers.list(leaving),
    listInventoryLayersBySource: async (tenantId, sourceId, sourceLineId) =>
      layers.select(
        tenantId,
        (layer) => layer.sourceId === sourceId && (sourceLineId == null || layer.sourceLineId === sourceLineId),
        leaving,
      ),

    saveCostVariance: variances.save,
    listCostVariances: variances.list(newestFirst('createdAt')),

    saveAdjustment: adjustments.save,
    getAdjustmentById: adjustments.get,
    listAdjustments: adjustments.list(oldestFirst('createdAt')),
    saveInventoryTake: takes.save,
    getInventoryTakeById: takes.get,
    listInventoryTakes: takes.list(oldestFirst('createdAt')),
    saveTransfer: transfers.save,
    getTransferById: transfers.get,
    listTransfers: transfers.list(oldestFirst('createdAt')),

    saveInterSiteSettlement: settlements.save,
    getInterSiteSettlement: settlements.get,
    listInterSiteSettlements: settlements.list(),
  };
}
