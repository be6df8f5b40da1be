import { expect, it } from 'vitest';
import { createTestShop } from '../../testing/shop';
import { saveTestProduct } from '../../testing/stock';
import type { DomainEvent } from '../../types/events';
import type { InventoryLayerReadModel } from '../../types/stock';
import { projectEvent } from '../project/project-event';
import { recordStockExit } from '../stock/stock-entries';
import { recordStockMovement } from '../stock/stock-movements';
import { transferStock } from '../stock/transfers';
import {
  discardDraftLandedCost,
  finalizeDraftLandedCost,
  listLandedCosts,
  recordLandedCost,
  saveDraftLandedCost,
} from './landed-costs';
import { recordDirectPurchase } from './purchases';

async function shopWithGoods() {
  const shop = await createTestShop();
  const who = { ...shop.as('supervisor'), terminalSeries: '01' };
  await saveTestProduct(shop, { productId: 'arroz' });
  const bought = {
    locationId: 'tienda',
    supplierName: 'Lima',
    lines: [{ productId: 'arroz', quantity: 10, unitCost: 5 }],
  };
  const { purchaseId } = await recordDirectPurchase(shop, { ...who, ...bought });
  const layers = () => shop.readModelStore.listInventoryLayersBySource('shop', purchaseId);
  return { shop, who, purchaseId, layers };
}

const freight = (amount: number) => [{ concept: 'Flete', amount, hasInvoice: true, taxRate: 0.18 }];

it('a draft touches no stock, keeps its number, and applies once', async () => {
  const { shop, who, purchaseId, layers } = await shopWithGoods();
  const draft = await saveDraftLandedCost(shop, { ...who, purchaseIds: [purchaseId, purchaseId], lines: freight(0) });
  const { landedCostId } = draft;
  await saveDraftLandedCost(shop, { ...who, landedCostId, purchaseIds: [purchaseId], lines: freight(59) });
  expect((await layers())[0]?.landedCostDelta).toBeUndefined();

  const applied = await finalizeDraftLandedCost(shop, { ...who, landedCostId });
  expect(applied).toMatchObject({
    internalNumber: 'CD-01-000001',
    purchaseIds: [purchaseId],
    purchaseLabel: 'R-01-000001',
    status: 'applied',
    totalCapitalized: 50,
    totalCreditableTax: 9,
  });
  expect(await layers()).toMatchObject([{ landedCostDelta: 5, landedCostPaidDelta: 5.9 }]);
  await expect(finalizeDraftLandedCost(shop, { ...who, landedCostId })).rejects.toThrow('ya no es un borrador');
  await expect(discardDraftLandedCost(shop, { ...who, landedCostId })).rejects.toThrow('Solo se puede descartar');

  const other = await saveDraftLandedCost(shop, { ...who, purchaseIds: [purchaseId], lines: freight(1) });
  await discardDraftLandedCost(shop, { ...who, landedCostId: other.landedCostId });
  expect(await listLandedCosts(shop, 'shop')).toEqual([applied]);
});

it('for goods that are all sold it is booked as a variance, and a second one is added', async () => {
  const { shop, who, purchaseId, layers } = await shopWithGoods();
  const sale = { productId: 'arroz', locationId: 'tienda', quantity: 10, sourceId: 'venta' };
  await recordStockMovement(shop, { ...who, ...sale, type: 'out', sourceType: 'sale' });
  for (const amount of [59, 11.8]) {
    await recordLandedCost(shop, { ...who, purchaseIds: [purchaseId], lines: freight(amount) });
  }
  expect(await layers()).toMatchObject([{ landedCostDelta: 6, landedCostPaidDelta: 7.08 }]);
  const variances = await shop.readModelStore.listCostVariances('shop');
  expect(
    variances.map(({ quantity, varianceAmount, grossVarianceAmount }) => [
      quantity,
      varianceAmount,
      grossVarianceAmount,
    ]),
  ).toEqual([
    [10, 10, 11.8],
    [10, 50, 59],
  ]);
  const movements = await shop.readModelStore.listStockMovements('shop');
  expect(movements.filter((movement) => movement.type === 'adjustment')).toEqual([]);
});

it('goods carried elsewhere bear it only once, even if a till hears of a later exit first', async () => {
  const { shop, who } = await shopWithGoods();
  const { readModelStore: store, adapters } = shop;
  const [received] = await store.listInventoryLayers('shop');
  const purchaseIds = [received?.sourceId ?? ''];
  const route = { sourceLocationId: 'tienda', destinationLocationId: 'almacen', reason: 'Guardar' };
  await transferStock(shop, { ...who, ...route, lines: [{ productId: 'arroz', quantity: 4 }] });
  await recordLandedCost(shop, { ...who, purchaseIds, lines: freight(59) });
  await recordStockExit(shop, { ...who, productId: 'arroz', locationId: 'tienda', quantity: 1, exitType: 'ajuste' });

  const news = await adapters.syncOutboxStore.listPending(100, 'shop');
  const isFreight = ({ aggregateType }: DomainEvent) => aggregateType === 'landed_cost';
  const last = news.slice(-1);
  const other = await createTestShop({ terminalId: 'till-2' });
  await saveTestProduct(other, { productId: 'arroz' });
  const rest = news.slice(0, -1).filter((event) => !isFreight(event));
  for (const event of [...last, ...rest, ...news.filter(isFreight)]) {
    await projectEvent(other.readModelStore, event, other.tenantConfigStore);
  }
  const costs = async (layers: Promise<InventoryLayerReadModel[]>) =>
    (await layers).map(({ layerId, landedCostDelta }) => [layerId, landedCostDelta]).sort();
  expect(await costs(other.readModelStore.listInventoryLayers('shop'))).toEqual(
    await costs(store.listInventoryLayers('shop')),
  );
});
