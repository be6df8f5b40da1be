import { beforeEach, describe, expect, it } from 'vitest';
import { createTestShop, type TestShop } from '../../testing/shop';
import { saveTestProduct } from '../../testing/stock';
import type { RoleCode } from '../../types/actor';
import type { AdjustmentItemInput, AdjustmentReadModel, CaptureCount, CountLineInput } from '../../types/adjustments';
import type { InventoryTakeReadModel } from '../../types/inventory-takes';
import { approveAdjustment, rejectAdjustment, submitAdjustment } from './adjustments';
import { captureCount, removeAdjustmentCountLine, resolveUnidentified, setCountLineTraces } from './count-capture';
import { approveTakeProducts, closeInventoryTake, createInventoryTake } from './inventory-takes';
import { closeInitialLoad } from './locations';
import { recordStockEntry, recordStockExit } from './stock-entries';

let shop: TestShop;
beforeEach(async () => {
  shop = await createTestShop();
  await saveTestProduct(shop, { productId: 'arroz', name: 'Arroz' });
  await saveTestProduct(shop, { productId: 'yogur', name: 'Yogur', trackingMode: 'lot', esPerecedero: true });
});

const openTake = (type: InventoryTakeReadModel['type'], locationIds = ['tienda']) =>
  createInventoryTake(shop, {
    ...shop.as('supervisor'),
    terminalSeries: '1',
    type,
    locationIds,
    startDate: '2026-01-05',
  });

async function physicalTake() {
  await closeInitialLoad(shop, { ...shop.as('supervisor'), locationId: 'tienda' });
  return openTake('conteo_fisico');
}

type Captured = Partial<CaptureCount> & { role?: RoleCode; userId?: string };
const capture = (
  { takeId }: InventoryTakeReadModel,
  items: AdjustmentItemInput[],
  { role = 'stocker', userId = role, ...fields }: Captured = {},
) =>
  captureCount(shop, {
    ...shop.as(role, { userId }),
    terminalSeries: '1',
    takeId,
    locationId: 'tienda',
    items,
    ...fields,
  });
const counted = (quantity: number, line: Partial<CountLineInput> = {}, productId = 'arroz'): AdjustmentItemInput => ({
  productId,
  countLines: [{ quantity, conversionFactor: 1, ...line }],
});
const approve = ({ takeId }: InventoryTakeReadModel, productId = 'arroz', unitCost?: number) =>
  approveTakeProducts(shop, {
    ...shop.as('supervisor'),
    takeId,
    productIds: [productId, productId],
    unitCosts: unitCost === undefined ? [] : [{ productId, unitCost }],
  });
const close = ({ takeId }: InventoryTakeReadModel) => closeInventoryTake(shop, { ...shop.as('supervisor'), takeId });
const stock = async (productId = 'arroz') =>
  (await shop.readModelStore.getStockBalance('shop', productId, 'tienda'))?.quantity ?? 0;
const move = { productId: 'arroz', locationId: 'tienda' };
const lineIdOf = ({ items }: AdjustmentReadModel) => items[0]?.countLines?.at(-1)?.lineId ?? '';

describe('a physical count', () => {
  it('sets the stock to the sum of all sheets; goods that are found later are added to what is left then', async () => {
    await recordStockEntry(shop, { ...shop.as('supervisor'), ...move, quantity: 42, unitCost: 2 });
    const take = await physicalTake();
    await capture(take, [counted(30)]);
    await capture(take, [counted(10)], { userId: 'otro' });
    await approve(take);
    expect(await stock()).toBe(40);
    const [out] = await shop.readModelStore.listStockMovements('shop');
    expect(out).toMatchObject({ type: 'out', quantity: 2, sourceType: 'conteo_fisico', reason: 'Toma TI-01-000001' });

    await recordStockExit(shop, { ...shop.as('cashier'), ...move, quantity: 5, exitType: 'consumo_interno' });
    await approve(take);
    expect(await stock()).toBe(35);
    await capture(take, [counted(3)]);
    await approve(take);
    expect(await stock()).toBe(38);
  });

  it('doesn’t miss goods that were sold between the count and its approval, or between counting two shelves', async () => {
    let minutes = 0;
    const clock = { nowISO: () => new Date(Date.UTC(2026, 0, 5, 9, minutes++)).toISOString() };
    shop = await createTestShop({ clock });
    await saveTestProduct(shop, { productId: 'arroz', name: 'Arroz' });
    await recordStockEntry(shop, { ...shop.as('supervisor'), ...move, quantity: 30, unitCost: 2 });
    const take = await physicalTake();
    const sell = (quantity: number) =>
      recordStockExit(shop, { ...shop.as('cashier'), ...move, quantity, exitType: 'consumo_interno' });
    await capture(take, [counted(10, { location: 'Góndola' })]);
    await sell(5);
    // Nineteen of twenty are counted here. One may be missing, but it may also be one of the five that were sold.
    await capture(take, [counted(19, { location: 'Depósito' })]);
    await sell(3);
    await approve(take);
    expect(await stock()).toBe(22);

    await capture(take, [counted(2, { location: 'Vitrina' })]);
    await sell(1);
    await approve(take);
    expect(await stock()).toBe(23);
  });

  it.each<[string, number, Partial<CountLineInput>, number]>([
    ['counted again', 30, { quantity: 25 }, 25],
    ['put right', 3, { quantity: 30 }, 25],
    ['one less counted again, one missing', 30, { quantity: 24 }, 24],
    ['moved to another place, two missing', 28, { location: 'Vitrina' }, 23],
    ['given its lot, two missing', 28, { lotCode: 'A' }, 23],
  ])('of 30 bags, 5 sold, then %s: %d, %j leaves %d', async (_what, quantity, change, left) => {
    await recordStockEntry(shop, { ...shop.as('supervisor'), ...move, quantity: 30, unitCost: 2 });
    const take = await physicalTake();
    const sheet = await capture(take, [counted(quantity)]);
    await recordStockExit(shop, { ...shop.as('cashier'), ...move, quantity: 5, exitType: 'consumo_interno' });
    const corrected = { lineId: lineIdOf(sheet), ...change };
    await capture(take, [counted(quantity, corrected)], { adjustmentId: sheet.adjustmentId });
    await approve(take);
    expect(await stock()).toBe(left);
  });

  it('doesn’t change products that nobody counted, and refuses those with lots', async () => {
    await recordStockEntry(shop, { ...shop.as('supervisor'), ...move, quantity: 4 });
    const take = await physicalTake();
    await approve(take);
    expect(await stock()).toBe(4);
    await capture(take, [counted(1, {}, 'yogur')]);
    await expect(approve(take, 'yogur')).rejects.toThrow('"Yogur" lleva lote o vencimiento: por ahora');
  });
});

describe('an initial load', () => {
  it('enters each lot by itself, and closing it ends the initial load, so that physical counts can begin', async () => {
    const take = await openTake('saldo_inicial');
    const lotA = { lotCode: 'A', expiresAt: '2026-03-01' };
    const lotB = { lotCode: 'B', expiresAt: '2026-04-01' };
    const sheet = await capture(take, [counted(3, { conversionFactor: 12, ...lotA }, 'yogur')]);
    await capture(take, [counted(5, lotB, 'yogur')], { userId: 'otro' });
    await expect(approve(take, 'yogur')).rejects.toThrow('Saldo inicial exige costo unitario ("Yogur").');
    await expect(close(take)).rejects.toThrow('Quedan 2 hoja(s) con líneas sin registrar');

    await approve(take, 'yogur', 1.5);
    const layers = await shop.readModelStore.listInventoryLayers('shop');
    expect(layers).toMatchObject([
      { originalQuantity: 36, unitCost: 1.5, ...lotA },
      { originalQuantity: 5, unitCost: 1.5, ...lotB },
    ]);
    const posted = await shop.readModelStore.getAdjustmentById(sheet.adjustmentId);
    expect(posted).toMatchObject({ status: 'draft', items: [{ unitCost: 1.5 }] });
    expect(posted?.items[0]?.countLines?.[0]?.appliedAt).toBeTruthy();

    expect(await close(take)).toMatchObject({ status: 'closed', closedBy: 'supervisor' });
    expect((await shop.readModelStore.getAdjustmentById(sheet.adjustmentId))?.status).toBe('registered');
    await expect(capture(take, [counted(1)])).rejects.toThrow('La toma TI-01-000001 ya está cerrada.');
    await expect(openTake('saldo_inicial')).rejects.toThrow('La carga inicial de "Tienda" ya se cerró');
    await openTake('conteo_fisico');
  });

  it('needs no cost for a product of which nothing was found', async () => {
    const take = await openTake('saldo_inicial');
    await capture(take, [counted(0)]);
    await approve(take);
    await close(take);
    expect(await shop.readModelStore.hasStockMovements('shop')).toBe(false);
  });
});

describe('the sheets of a take', () => {
  it('wait for the take, whoever hands them in, and change nothing if they are rejected', async () => {
    const take = await openTake('saldo_inicial');
    const { adjustmentId } = await capture(take, [counted(5)], { role: 'supervisor' });
    const manager = { ...shop.as('supervisor'), adjustmentId };
    expect(await submitAdjustment(shop, manager)).toMatchObject({ status: 'in_review' });
    await expect(approveAdjustment(shop, manager)).rejects.toThrow('Esta hoja pertenece a una toma');
    await rejectAdjustment(shop, { ...manager, reason: 'Otro pasillo' });
    await approve(take, 'arroz', 1);
    await close(take);
    expect(await stock()).toBe(0);
  });

  it('cannot be rejected once their goods are in the stock', async () => {
    const take = await openTake('saldo_inicial');
    const { adjustmentId } = await capture(take, [counted(5)]);
    await submitAdjustment(shop, { ...shop.as('stocker'), adjustmentId });
    await approve(take, 'arroz', 1);
    const rejection = rejectAdjustment(shop, { ...shop.as('supervisor'), adjustmentId, reason: 'No' });
    await expect(rejection).rejects.toThrow('líneas ya registradas por la toma');
  });

  it('let workers correct and remove their own lines until the sheet is handed in, and managers until it is posted', async () => {
    const take = await openTake('saldo_inicial');
    const sheet = await capture(take, [counted(5, {}, 'yogur')]);
    const { adjustmentId } = sheet;
    await capture(take, [counted(2)], { adjustmentId });
    const lineId = lineIdOf(sheet);
    const dated = { lineId, lotCode: 'A', expiresAt: '2026-03-01' };

    const corrected = await capture(take, [counted(6, dated, 'yogur')], { adjustmentId });
    expect(corrected.items[0]?.countLines).toMatchObject([{ quantity: 6, ...dated, countedBy: 'stocker' }]);
    const other = { adjustmentId, userId: 'otro' };
    await expect(capture(take, [counted(1)], other)).rejects.toThrow('La hoja es de otro trabajador');

    await submitAdjustment(shop, { ...shop.as('stocker'), adjustmentId });
    const line = { adjustmentId, lineId };
    const handedIn = 'Solo se puede corregir un conteo abierto';
    await expect(capture(take, [counted(7, dated, 'yogur')], { adjustmentId })).rejects.toThrow(handedIn);
    await expect(removeAdjustmentCountLine(shop, { ...shop.as('stocker'), ...line })).rejects.toThrow(handedIn);
    const traced = await setCountLineTraces(shop, {
      ...shop.as('supervisor'),
      ...line,
      lotCode: ' ',
      expiresAt: '2026-05-01',
    });
    expect(traced.items[0]?.countLines?.[0]).toMatchObject({ lotCode: undefined, expiresAt: '2026-05-01' });

    const byManager = await capture(take, [counted(6, dated, 'yogur')], { adjustmentId, role: 'supervisor' });
    expect(byManager.items.map(({ productId }) => productId)).toEqual(['yogur', 'arroz']);
    expect(byManager.items[0]?.countLines).toMatchObject([{ ...dated, countedBy: 'stocker' }]);
    await approve(take, 'yogur', 1);
    expect(await stock('yogur')).toBe(6);
    await expect(removeAdjustmentCountLine(shop, { ...shop.as('supervisor'), ...line })).rejects.toThrow('no borrando');
    const late = capture(take, [counted(9, dated, 'yogur')], { adjustmentId, role: 'supervisor' });
    await expect(late).rejects.toThrow('Esa línea ya fue registrada');
  });

  it('send a corrected line as one that is removed and one that is added', async () => {
    const take = await openTake('saldo_inicial');
    const sheet = await capture(take, [{ ...counted(5), unitCost: 3 }]);
    const { adjustmentId } = sheet;
    const news = async () => (await shop.adapters.syncOutboxStore.listPending(100, 'shop')).map(({ type }) => type);
    const before = (await news()).length;
    const corrected = await capture(take, [counted(6, { lineId: lineIdOf(sheet) })], { adjustmentId });
    expect(corrected.items).toMatchObject([{ unitCost: 3, countLines: [{ quantity: 6 }] }]);
    expect((await news()).slice(before)).toEqual(['AdjustmentCountLineRemoved', 'AdjustmentCountLinesAdded']);
  });

  it('lose a product when its last line is removed', async () => {
    const sheet = await capture(await openTake('saldo_inicial'), [counted(5)]);
    const line = { adjustmentId: sheet.adjustmentId, lineId: lineIdOf(sheet) };
    const colleague = shop.as('stocker', { userId: 'otro' });
    await expect(removeAdjustmentCountLine(shop, { ...colleague, ...line })).rejects.toThrow('Solo quien contó');
    expect((await removeAdjustmentCountLine(shop, { ...shop.as('stocker'), ...line })).items).toEqual([]);
  });
});

describe('codes that are in no catalogue', () => {
  const unknown = (code: string, quantity = 1) => ({ code, quantity });

  it('keep the take open until a manager chooses their product or discards them', async () => {
    const take = await openTake('saldo_inicial');
    const unidentified = ['111', '222', '333', '444'].map((code) => unknown(code, 3));
    const { adjustmentId } = await capture(take, [], { unidentified });
    await submitAdjustment(shop, { ...shop.as('stocker'), adjustmentId });
    await expect(close(take)).rejects.toThrow('Quedan 4 código(s) contados sin identificar (111, 222, 333…)');

    const presentations = [
      { unitCode: 'NIU', conversionFactor: 1, salePrice: 2 },
      { unitCode: 'BX', conversionFactor: 12, salePrice: 20, gtin: '111' },
    ] as const;
    await saveTestProduct(shop, { productId: 'arroz', presentations: [...presentations] });
    const sheet = await shop.readModelStore.getAdjustmentById(adjustmentId);
    const manager = { ...shop.as('supervisor'), adjustmentId };
    const [box = '', unit = '', ...others] = sheet?.unidentified?.map(({ lineId }) => lineId) ?? [];
    await expect(resolveUnidentified(shop, { ...manager, lineId: box })).rejects.toThrow('Elige el producto');
    await resolveUnidentified(shop, { ...manager, lineId: box, productId: 'arroz' });
    await resolveUnidentified(shop, { ...manager, lineId: unit, productId: 'arroz' });
    for (const lineId of others) await resolveUnidentified(shop, { ...manager, lineId, discardReason: 'Mal leído' });
    const again = resolveUnidentified(shop, { ...manager, lineId: box, discardReason: 'x' });
    await expect(again).rejects.toThrow('Esa línea ya fue resuelta.');

    await approve(take, 'arroz', 1);
    await close(take);
    expect(await stock()).toBe(39);
  });
});

describe('a code that a manager names after the count', () => {
  const GTIN = '7750182000123';
  const name = async (take: InventoryTakeReadModel, code: string, quantity: number, between = async () => {}) => {
    const { adjustmentId, unidentified } = await capture(take, [], { unidentified: [{ code, quantity }] });
    await between();
    const lineId = unidentified?.[0]?.lineId ?? '';
    await resolveUnidentified(shop, { ...shop.as('supervisor'), adjustmentId, lineId, productId: 'arroz' });
  };

  it('counts from the moment when it was counted', async () => {
    await recordStockEntry(shop, { ...shop.as('supervisor'), ...move, quantity: 10, unitCost: 2 });
    const take = await physicalTake();
    await name(take, GTIN, 10, async () => {
      await recordStockExit(shop, { ...shop.as('cashier'), ...move, quantity: 3, exitType: 'consumo_interno' });
    });
    await approve(take);
    expect(await stock()).toBe(7);
  });

  it.each([
    ['a product without one keeps it', GTIN, {}, GTIN],
    ['one that has its own keeps that', GTIN, { gtin: '7750182000789' }, '7750182000789'],
    ['another product has it', '7750182000451', {}, undefined],
    ['it is a word', 'chicle huevitos', {}, undefined],
  ])('%s', async (_when, code, fields, kept) => {
    await saveTestProduct(shop, { productId: 'arroz', ...fields });
    await saveTestProduct(shop, { productId: 'leche', gtin: '7750182000451' });
    await name(await openTake('saldo_inicial'), code, 1);
    expect((await shop.readModelStore.getProductById('arroz'))?.gtin).toBe(kept);
  });
});

describe('opening a take', () => {
  it.each([
    ['conteo_fisico', ['tienda'], '"Tienda" está en CARGA INICIAL'],
    ['saldo_inicial', [], 'La toma necesita al menos un almacén.'],
    ['saldo_inicial', ['transito'], 'La ubicación «En tránsito» no admite ajustes'],
    ['saldo_inicial', ['almacen', 'tienda'], 'Ya hay una toma en curso del mismo tipo en Tienda (TI-01-000001)'],
  ] as const)('%s at %j is refused', async (type, locationIds, message) => {
    await openTake('saldo_inicial', ['tienda']);
    await shop.readModelStore.saveLocation({ ...shop.tienda, locationId: 'transito', code: 'T', type: 'transit' });
    await expect(openTake(type, [...locationIds])).rejects.toThrow(message);
  });

  it('is only for managers of all its locations, and so are all later steps', async () => {
    const elsewhere = shop.as('supervisor', { locationIds: ['almacen'] });
    const take = { terminalSeries: '1', type: 'saldo_inicial', startDate: '2026-01-05' } as const;
    await expect(createInventoryTake(shop, { ...elsewhere, ...take, locationIds: ['tienda'] })).rejects.toThrow(
      'no está habilitado para ti',
    );
    const { takeId } = await openTake('saldo_inicial');
    await expect(closeInventoryTake(shop, { ...elsewhere, takeId })).rejects.toThrow('no está habilitado para ti');
  });
});
