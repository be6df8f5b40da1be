import { beforeEach, describe, expect, it } from 'vitest';
import { createTestShop, type TestShop } from '../../testing/shop';
import { saveSaleWithoutStock, saveTestProduct } from '../../testing/stock';
import type { AdjustmentItemInput, AdjustmentReason, CreateAdjustment } from '../../types/adjustments';
import {
  approveAdjustment,
  createAdjustment,
  listAdjustments,
  rejectAdjustment,
  requestRecount,
  submitAdjustment,
} from './adjustments';
import { addAdjustmentCountLines } from './count-capture';
import { recordStockEntry, recordStockExit } from './stock-entries';
import { getDocumentTracking } from './unit-views';

let shop: TestShop;
beforeEach(async () => {
  shop = await createTestShop();
  await saveTestProduct(shop, { productId: 'arroz', name: 'Arroz' });
  await saveTestProduct(shop, { productId: 'leche', name: 'Leche' });
});

const adjust = (
  reason: AdjustmentReason,
  item: Omit<AdjustmentItemInput, 'productId'>,
  { role = 'supervisor', ...fields }: Partial<CreateAdjustment> & { role?: 'supervisor' | 'stocker' } = {},
) =>
  createAdjustment(shop, {
    ...shop.as(role),
    terminalSeries: '1',
    locationId: 'tienda',
    reason,
    items: [{ productId: 'arroz', ...item }],
    ...fields,
  });
const counted = (quantity: number, conversionFactor = 1) => ({ countLines: [{ quantity, conversionFactor }] });
const enter = (quantity: number, unitCost = 2) =>
  recordStockEntry(shop, { ...shop.as('supervisor'), productId: 'arroz', locationId: 'tienda', quantity, unitCost });
const balance = async (locationId = 'tienda') =>
  (await shop.readModelStore.getStockBalance('shop', 'arroz', locationId))?.quantity ?? 0;
const movements = () => shop.readModelStore.listStockMovements('shop');
const openLayers = async (locationId = 'tienda') =>
  (
    await shop.readModelStore.listInventoryLayersByProductLocation('shop', 'arroz', locationId, 'owned', null, true)
  ).map(({ remainingQuantity, unitCost, lotCode }) => ({ remainingQuantity, unitCost, lotCode }));

describe('a document that moves stock', () => {
  it.each<[AdjustmentReason, Omit<AdjustmentItemInput, 'productId'>, number, string]>([
    [
      'conteo_fisico',
      {
        countLines: [
          { quantity: 2, conversionFactor: 3 },
          { quantity: 1, conversionFactor: 1 },
        ],
      },
      7,
      'out',
    ],
    ['conteo_fisico', counted(12), 12, 'in'],
    ['saldo_inicial', { ...counted(4), unitCost: 3 }, 14, 'in'],
    ['merma', { deltaBaseQty: -3 }, 7, 'out'],
    ['consumo_interno', { deltaBaseQty: -3 }, 7, 'out'],
    ['ajuste_manual', { deltaBaseQty: 5, unitCost: 1 }, 15, 'in'],
  ])('%s %j leaves %d of 10', async (reason, item, left, type) => {
    await enter(10);
    const { documentNumber, items } = await adjust(reason, item);
    expect(await balance()).toBe(left);
    expect(items[0]?.postedBaseQty).toBe(left - 10);
    const [latest] = await movements();
    expect(latest).toMatchObject({ type, reason: `Ajuste ${documentNumber}` });
    expect(latest?.sourceType).toBe(reason === 'ajuste_manual' ? 'manual_adjustment' : reason);
  });

  it('sets damaged goods aside with their cost and lot', async () => {
    await saveTestProduct(shop, { productId: 'arroz', trackingMode: 'lot' });
    const who = { ...shop.as('supervisor'), productId: 'arroz', locationId: 'tienda' };
    await recordStockEntry(shop, { ...who, quantity: 2, unitCost: 1, lotCode: 'A' });
    await recordStockEntry(shop, { ...who, quantity: 5, unitCost: 3, lotCode: 'B' });
    await adjust('danado', { deltaBaseQty: -3 });
    expect(await openLayers('shop:danados')).toEqual([
      { remainingQuantity: 2, unitCost: 1, lotCode: 'A' },
      { remainingQuantity: 1, unitCost: 3, lotCode: 'B' },
    ]);
  });

  it('writes off expired goods first, even if fresher ones came before them, and then what came first', async () => {
    await saveTestProduct(shop, { productId: 'arroz', trackingMode: 'lot', esPerecedero: true });
    const who = { ...shop.as('supervisor'), productId: 'arroz', locationId: 'tienda', unitCost: 1 };
    await recordStockEntry(shop, { ...who, quantity: 10, lotCode: 'fresh', expiresAt: '2999-09-01' });
    await recordStockEntry(shop, { ...who, quantity: 6, lotCode: 'expired', expiresAt: '2020-12-01' });
    await recordStockEntry(shop, { ...who, quantity: 5, lotCode: 'latest', expiresAt: '2999-08-01' });
    await adjust('merma', { deltaBaseQty: -8 });
    expect(await openLayers()).toMatchObject([
      { remainingQuantity: 8, lotCode: 'fresh' },
      { remainingQuantity: 5, lotCode: 'latest' },
    ]);
  });

  it('says how much of each lot left', async () => {
    await saveTestProduct(shop, { productId: 'arroz', trackingMode: 'lot' });
    const lot = { productId: 'arroz', locationId: 'tienda', unitCost: 1 };
    await recordStockEntry(shop, {
      ...shop.as('supervisor'),
      ...lot,
      quantity: 2,
      lotCode: 'A',
      expiresAt: '2026-03-01',
    });
    await recordStockEntry(shop, {
      ...shop.as('supervisor'),
      ...lot,
      quantity: 5,
      lotCode: 'B',
      expiresAt: '2026-04-01',
    });
    const { adjustmentId } = await adjust('merma', { deltaBaseQty: -3 });
    expect(await getDocumentTracking(shop, 'shop', adjustmentId, 'out')).toEqual([
      { productId: 'arroz', quantity: 2, lotCode: 'A', expiresAt: '2026-03-01' },
      { productId: 'arroz', quantity: 1, lotCode: 'B', expiresAt: '2026-04-01' },
    ]);
    expect(await openLayers()).toMatchObject([{ remainingQuantity: 4, lotCode: 'B' }]);
  });

  it('covers what was sold before the goods were counted', async () => {
    await shop.configure({ inventoryPolicy: 'allow_negative_stock' });
    const sale = { saleId: 's', locationId: 'tienda', productId: 'arroz', provisionalQuantity: 7 };
    await saveSaleWithoutStock(shop, sale);
    await recordStockExit(shop, { ...shop.as('supervisor'), ...sale, quantity: 7, exitType: 'ajuste' });
    await adjust('conteo_fisico', { ...counted(5), unitCost: 2 });
    expect(await balance()).toBe(5);
    expect(await openLayers()).toEqual([{ remainingQuantity: 5, unitCost: 2, lotCode: undefined }]);
  });

  it.each<[AdjustmentReason, Omit<AdjustmentItemInput, 'productId'>, string]>([
    ['merma', { deltaBaseQty: 5 }, 'Merma y consumo interno solo dan de baja: la cantidad va en negativo.'],
    ['ajuste_manual', { deltaBaseQty: 0.00001 }, 'La línea de "Arroz" necesita una cantidad distinta de cero.'],
    ['conteo_fisico', {}, 'Falta lo contado de "Arroz".'],
    ['conteo_fisico', counted(1, 0), 'El factor de la presentación debe ser mayor a cero.'],
    ['conteo_fisico', counted(Number.NaN), 'Una cantidad contada no puede ser negativa.'],
    ['saldo_inicial', counted(1), 'Saldo inicial exige costo unitario ("Arroz").'],
    ['merma', { deltaBaseQty: -11 }, 'La operación dejaría stock negativo.'],
  ])('%s %j is refused and leaves no trace, not even a number', async (reason, item, message) => {
    await enter(10);
    await expect(adjust(reason, item)).rejects.toThrow(message);
    expect(await shop.readModelStore.listAdjustments('shop')).toEqual([]);
    expect((await adjust('merma', { deltaBaseQty: -1 })).documentNumber).toBe('AJ-01-000001');
  });
});

describe('review', () => {
  it('compares a count with the stock at the moment of counting, whatever moves until it is approved', async () => {
    await enter(10);
    const count = await adjust('conteo_fisico', counted(9), { role: 'stocker' });
    expect(count.status).toBe('in_review');
    expect(await balance()).toBe(10);
    await enter(6);
    await recordStockExit(shop, {
      ...shop.as('cashier'),
      productId: 'arroz',
      locationId: 'tienda',
      quantity: 4,
      exitType: 'merma',
    });
    const approved = await approveAdjustment(shop, { ...shop.as('supervisor'), adjustmentId: count.adjustmentId });
    expect(approved).toMatchObject({ status: 'registered', decidedBy: 'supervisor' });
    expect(approved.items[0]).toMatchObject({ systemQtyAtApproval: 12, postedBaseQty: -1 });
    expect(await balance()).toBe(11);
    const again = approveAdjustment(shop, { ...shop.as('supervisor'), adjustmentId: count.adjustmentId });
    await expect(again).rejects.toThrow('Este ajuste ya fue decidido');
  });

  it('is for managers of that location', async () => {
    await enter(10);
    const { adjustmentId } = await adjust('merma', { deltaBaseQty: -3 }, { role: 'stocker' });
    const elsewhere = shop.as('supervisor', { locationIds: ['almacen'] });
    await expect(approveAdjustment(shop, { ...elsewhere, adjustmentId })).rejects.toThrow('no está habilitado para ti');
    await expect(approveAdjustment(shop, { ...shop.as('cashier'), adjustmentId })).rejects.toThrow('un supervisor');
    await expect(rejectAdjustment(shop, { ...shop.as('cashier'), adjustmentId, reason: ' ' })).rejects.toThrow(
      'El rechazo necesita un motivo.',
    );
    await rejectAdjustment(shop, { ...shop.as('supervisor'), adjustmentId, reason: ' Mal contado ' });
    expect(await shop.readModelStore.getAdjustmentById(adjustmentId)).toMatchObject({ rejectReason: 'Mal contado' });
    expect(await balance()).toBe(10);
  });

  it('sends a count back to its counter, who counts the same products anew', async () => {
    await enter(10);
    const { adjustmentId } = await adjust('conteo_fisico', counted(2), { role: 'stocker', note: 'Góndola' });
    const manager = shop.as('supervisor');
    const { original, recount } = await requestRecount(shop, { ...manager, terminalSeries: '1', adjustmentId });
    expect(original).toMatchObject({ status: 'recount_requested', recountedBy: recount.adjustmentId });
    expect(recount).toMatchObject({ status: 'draft', createdBy: 'stocker', note: 'Góndola', recountOf: adjustmentId });
    expect(recount.items).toMatchObject([{ productId: 'arroz', countLines: [] }]);

    const stocker = { ...shop.as('stocker'), adjustmentId: recount.adjustmentId };
    await expect(submitAdjustment(shop, stocker)).rejects.toThrow('Falta lo contado de "Arroz".');
    await addAdjustmentCountLines(shop, { ...stocker, items: [{ productId: 'arroz', ...counted(10) }] });
    expect(await submitAdjustment(shop, stocker)).toMatchObject({ status: 'in_review' });
  });
});

it('a product is counted in one document of a location at a time', async () => {
  const open = await adjust('conteo_fisico', counted(1), { asDraft: true });
  await expect(adjust('conteo_fisico', counted(1))).rejects.toThrow(
    `«Arroz» ya se está contando en ${open.documentNumber}: suma tu ubicación ahí`,
  );
  await adjust('conteo_fisico', counted(0), { locationId: 'almacen' });
  await submitAdjustment(shop, { ...shop.as('stocker'), adjustmentId: open.adjustmentId });
  await expect(adjust('conteo_fisico', counted(1))).rejects.toThrow('que espera revisión');
});

it('sends the document first, with what it posted, then its movements', async () => {
  const { adjustmentId } = await adjust('saldo_inicial', { ...counted(4), unitCost: 1 });
  const news = await shop.adapters.syncOutboxStore.listPending(10, 'shop');
  expect(news.map(({ type }) => type)).toEqual(['AdjustmentSaved', 'StockMovementRecorded']);
  expect(news[0]?.payload).toMatchObject({
    internalSeq: 1,
    adjustment: { adjustmentId, items: [{ postedBaseQty: 4 }] },
  });
});

it('lists each document with its units: posted, counted or asked for', async () => {
  await enter(10);
  const { takeId: _, items, ...posted } = await adjust('merma', { deltaBaseQty: -3 });
  await adjust('conteo_fisico', counted(2, 6), { role: 'stocker' });
  await adjust('ajuste_manual', { deltaBaseQty: 0.5, unitCost: 1 }, { role: 'stocker' });
  await shop.readModelStore.saveAdjustment({ ...posted, adjustmentId: 'sheet', takeId: 'take', items: [] });
  const [first, ...others] = await listAdjustments(shop, 'shop');
  expect(first).toEqual({ ...posted, itemCount: 1, units: -3, productIds: ['arroz'] });
  expect(others.map(({ units, productIds }) => [units, productIds])).toEqual([
    [0, undefined],
    [12, ['arroz']],
    [0.5, ['arroz']],
  ]);
});
