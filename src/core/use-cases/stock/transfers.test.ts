import { beforeEach, describe, expect, it } from 'vitest';
import { createTestShop, type TestShop } from '../../testing/shop';
import { saveSaleWithoutStock, saveTestProduct } from '../../testing/stock';
import type { TransferLineInput, TransferStock } from '../../types/transfers';
import { getInterSiteAccount, recordInterSiteSettlement, voidInterSiteSettlement } from '../accounts/inter-site';
import { recordStockEntry } from './stock-entries';
import { recordStockMovement } from './stock-movements';
import { cancelTransfer, receiveTransfer } from './transfer-arrivals';
import { recordDispatchGuide, shipTransfer, transferStock } from './transfers';
import { getDocumentTracking, getUnitHistory } from './unit-views';

let shop: TestShop;

/** "norte" keeps a warehouse and a shop floor, "sur" a shop floor. */
beforeEach(async () => {
  shop = await createTestShop();
  const at = shop.clock.nowISO();
  const site = { tenantId: 'shop', active: true, createdAt: at, updatedAt: at };
  await shop.readModelStore.saveSite({ ...site, siteId: 'norte', code: 'N', name: 'Norte' });
  await shop.readModelStore.saveSite({ ...site, siteId: 'sur', code: 'S', name: 'Sur' });
  await shop.readModelStore.saveLocation({ ...shop.almacen, siteId: 'norte' });
  await shop.readModelStore.saveLocation({ ...shop.tienda, siteId: 'norte' });
  await shop.readModelStore.saveLocation({
    ...shop.tienda,
    locationId: 'sur',
    code: 'SUR',
    name: 'Sur',
    siteId: 'sur',
  });
  await saveTestProduct(shop, { productId: 'arroz', name: 'Arroz' });
  await saveTestProduct(shop, { productId: 'phone', name: 'Teléfono', trackingMode: 'serial' });
});

const manager = () => shop.as('supervisor');
const buy = (quantity: number, unitCost: number, productId = 'arroz', serialNumbers?: string[]) =>
  recordStockMovement(shop, {
    ...manager(),
    productId,
    locationId: 'almacen',
    type: 'in',
    quantity,
    unitCost,
    serialNumbers,
    sourceType: 'purchase',
    sourceId: `reception-${unitCost}`,
    sourceLineId: '1',
  });
const request = (lines: TransferLineInput[] | number, fields: Partial<TransferStock> = {}): TransferStock => ({
  ...manager(),
  terminalSeries: '1',
  sourceLocationId: 'almacen',
  destinationLocationId: 'sur',
  lines: typeof lines === 'number' ? [{ productId: 'arroz', quantity: lines }] : lines,
  ...fields,
});
const receive = (transferId: string, receivedQuantity: number, mermaQuantity = 0) =>
  receiveTransfer(shop, { ...manager(), transferId, lines: [{ lineIndex: 0, receivedQuantity, mermaQuantity }] });
const balance = async (locationId: string, productId = 'arroz') =>
  (await shop.readModelStore.getStockBalance('shop', productId, locationId))?.quantity ?? 0;
const layersAt = async (locationId: string, productId = 'arroz') =>
  (
    await shop.readModelStore.listInventoryLayersByProductLocation('shop', productId, locationId, 'owned', null, true)
  ).map(({ remainingQuantity, unitCost, sourceId }) => [remainingQuantity, unitCost, sourceId]);
const account = async () => (await getInterSiteAccount(shop, { actor: shop.actor('supervisor') }))[0];

it('a transfer says how much of each lot left, and so does the history of each lot', async () => {
  await saveTestProduct(shop, { productId: 'arroz', trackingMode: 'lot' });
  const lot = { ...manager(), productId: 'arroz', locationId: 'almacen', unitCost: 1 };
  await recordStockEntry(shop, { ...lot, quantity: 3, lotCode: 'A' });
  await recordStockEntry(shop, { ...lot, quantity: 20, lotCode: 'B' });
  const { transferId } = await shipTransfer(shop, request(5));
  expect(await getDocumentTracking(shop, 'shop', transferId, 'out')).toMatchObject([
    { quantity: 3, lotCode: 'A' },
    { quantity: 2, lotCode: 'B' },
  ]);
  await receiveTransfer(shop, { ...manager(), transferId });
  for (const [lotCode, steps] of Object.entries({ A: [3, -3, 3, -3, 3], B: [20, -2, 2, -2, 2] })) {
    const { pasos } = await getUnitHistory(shop, 'shop', 'arroz', { lotCode });
    expect(pasos.map(({ type, quantity }) => (type === 'in' ? quantity : -quantity))).toEqual(steps);
  }
});

it('the history of each delivery says how much of an exit came from it', async () => {
  await saveTestProduct(shop, { productId: 'arroz', esPerecedero: true });
  const goods = { ...manager(), productId: 'arroz', locationId: 'almacen', unitCost: 1 };
  for (const quantity of [3, 20]) await recordStockEntry(shop, { ...goods, quantity, expiresAt: '2999-01-01' });
  const layers = await shop.readModelStore.listInventoryLayersByProductLocation('shop', 'arroz', 'almacen');
  await transferStock(shop, request(5));
  const taken = async (layerId?: string) =>
    (await getUnitHistory(shop, 'shop', 'arroz', { layerId })).pasos.map(({ type, quantity }) => [type, quantity]);
  expect(await Promise.all(layers.map(({ layerId }) => taken(layerId)))).toEqual([
    [
      ['in', 3],
      ['out', 3],
    ],
    [
      ['in', 20],
      ['out', 2],
    ],
  ]);
});

it('goods that are sent to another site may partly arrive and partly get lost, and the site owes what arrived', async () => {
  await buy(4, 2);
  await buy(20, 2.5);
  const sent = await shipTransfer(shop, request(10));
  expect(sent).toMatchObject({ status: 'shipped', internalNumber: 'T-01-000001', requiresDispatchGuide: true });
  expect(await layersAt('shop:transito')).toEqual([
    [4, 2, 'reception-2'],
    [6, 2.5, 'reception-2.5'],
  ]);
  expect(await account()).toMatchObject({ saldo: 0, aHaciaB: { recibido: 0, enCamino: 23 } });

  const part = await receive(sent.transferId, 7);
  expect(part).toMatchObject({ status: 'partially_received', receivedAt: undefined, receivedBy: 'supervisor' });
  expect(part.lines[0]).toMatchObject({ receivedQuantity: 7, tramos: [{ quantity: 3, unitCost: 2.5 }] });
  expect(await layersAt('sur')).toEqual([
    [4, 2, 'reception-2'],
    [3, 2.5, 'reception-2.5'],
  ]);
  await receive(sent.transferId, 0, 1);
  await expect(receive(sent.transferId, 2, 1)).rejects.toThrow(
    'De «Arroz» quedan 0 en tránsito y se están registrando 1.',
  );
  const whole = await receiveTransfer(shop, { ...manager(), transferId: sent.transferId });
  expect(whole).toMatchObject({ status: 'received', lines: [{ receivedQuantity: 9, mermaQuantity: 1, tramos: [] }] });
  expect([await balance('almacen'), await balance('shop:transito'), await balance('sur')]).toEqual([14, 0, 9]);
  await expect(receive(sent.transferId, 1)).rejects.toThrow('Solo se recibe una transferencia que está en tránsito.');

  expect(await account()).toMatchObject({
    nombreA: 'Norte',
    nombreB: 'Sur',
    saldo: 20.5,
    aHaciaB: { recibido: 20.5, merma: 2.5, enCamino: 0 },
    detalle: [{ folio: 'T-01-000001', enviado: 23 }],
  });
  const payment = { ...manager(), terminalSeries: '1', fromSiteId: 'sur', toSiteId: 'norte', method: 'yape' } as const;
  const { settlementId, number } = await recordInterSiteSettlement(shop, { ...payment, amount: 30 });
  expect(number).toBe('CL-01-000001');
  expect(await account()).toMatchObject({ saldo: -9.5, compensadoEnPeriodo: 30 });
  await voidInterSiteSettlement(shop, { ...manager(), settlementId, reason: 'Error' });
  expect(await account()).toMatchObject({
    saldo: 20.5,
    compensadoEnPeriodo: 0,
    compensaciones: [{ status: 'voided' }],
  });
});

it('shipments that are on the road at the same time keep their own goods, and get costs that became final meanwhile', async () => {
  await buy(10, 2);
  const first = await shipTransfer(shop, request(10));
  await buy(10, 5);
  const second = await shipTransfer(shop, request(10));
  await receive(second.transferId, 9, 1);
  expect(await layersAt('sur')).toEqual([[9, 5, 'reception-5']]);
  const [lost] = await shop.readModelStore.listStockMovements('shop');
  expect(lost).toMatchObject({ sourceType: 'merma', unitCost: 5 });

  const [layer] = await shop.readModelStore.listInventoryLayersByProductLocation(
    'shop',
    'arroz',
    'shop:transito',
    'owned',
    null,
    true,
  );
  if (layer) await shop.readModelStore.saveInventoryLayer({ ...layer, landedCostDelta: 0.5 });
  await receive(first.transferId, 10);
  expect(await layersAt('sur')).toContainEqual([10, 2.5, 'reception-2']);
});

it('goods with serials arrive, get lost or travel on one by one', async () => {
  await buy(3, 100, 'phone', ['A', 'B', 'C']);
  const lines = [{ productId: 'phone', quantity: 3, serialNumbers: ['A', 'B', 'C'] }];
  const { transferId } = await shipTransfer(shop, request(lines));
  const tell = (receivedSerials: string[], mermaSerials: string[] = []) => {
    const quantities = { receivedQuantity: receivedSerials.length, mermaQuantity: mermaSerials.length };
    const told = { lineIndex: 0, ...quantities, receivedSerials, mermaSerials };
    return receiveTransfer(shop, { ...manager(), transferId, lines: [told] });
  };
  await expect(tell(['A'], ['A'])).rejects.toThrow('Serie(s) que no están en tránsito: A.');
  const part = await tell(['B'], ['C']);
  expect(part.lines[0]?.tramos).toMatchObject([{ quantity: 1, serialNumbers: ['A'] }]);
  const rest = await receiveTransfer(shop, { ...manager(), transferId });
  expect(rest.status).toBe('received');
  expect(await balance('sur', 'phone')).toBe(2);
});

it('goods that are called back cover what was sold at their origin meanwhile; those that had arrived stay', async () => {
  await buy(10, 2);
  const { transferId } = await shipTransfer(shop, request(10));
  await receive(transferId, 4);
  await shop.configure({ inventoryPolicy: 'allow_negative_stock' });
  const sale = { saleId: 's', locationId: 'almacen', productId: 'arroz' };
  await saveSaleWithoutStock(shop, { ...sale, provisionalQuantity: 2 });
  const leaving = { ...manager(), ...sale, type: 'out', quantity: 2, sourceType: 'sale', sourceId: 's' } as const;
  await recordStockMovement(shop, { ...leaving, allowNegative: true });

  const command = { transferId, reason: 'Local cerrado' };
  const elsewhere = shop.as('supervisor', { locationIds: ['tienda'] });
  await expect(cancelTransfer(shop, { ...elsewhere, ...command })).rejects.toThrow('no está habilitado para ti');
  const receiver = shop.as('supervisor', { locationIds: ['sur'] });
  expect(await cancelTransfer(shop, { ...receiver, ...command })).toMatchObject({ status: 'cancelled' });
  expect([await balance('almacen'), await balance('sur')]).toEqual([4, 4]);
  expect(await layersAt('almacen')).toEqual([[4, 2, 'reception-2']]);
  const guide = { serie: 'T001', numero: '1' };
  await expect(recordDispatchGuide(shop, { ...manager(), transferId, guide })).rejects.toThrow('cancelada');
});

describe('within one site', () => {
  const inside = { destinationLocationId: 'tienda' };

  it('goods arrive at once, and a repeat of the command moves nothing more', async () => {
    await buy(10, 2);
    const command = request(3, { ...inside, operationId: 'op' });
    const sent = await shipTransfer(shop, command);
    expect(sent).toMatchObject({ status: 'received', requiresDispatchGuide: false, lines: [{ receivedQuantity: 3 }] });
    expect(await shipTransfer(shop, command)).toEqual(sent);
    expect(await balance('tienda')).toBe(3);
    expect(await account()).toBeUndefined();
  });

  it('are sent by managers, or on behalf of a sale', async () => {
    await buy(10, 2);
    const cashier = shop.as('cashier');
    await expect(transferStock(shop, request(1, { ...inside, ...cashier }))).rejects.toThrow('un supervisor');
    const derivedFrom = { kind: 'sale', id: 's' } as const;
    const { movements } = await transferStock(shop, request(1, { ...inside, ...cashier, derivedFrom }));
    expect(movements.map(({ type }) => type)).toEqual(['out', 'in']);
  });
});

it.each<[string, Partial<TransferStock>]>([
  ['(disponible: 5, solicitado: 5.0001)', { lines: [{ productId: 'arroz', quantity: 5.0001 }] }],
  ['Cada línea necesita una cantidad mayor a cero.', { lines: [{ productId: 'arroz', quantity: 0.00001 }] }],
  ['Serie(s) que no están en stock: Z.', { lines: [{ productId: 'phone', quantity: 1, serialNumbers: ['Z'] }] }],
  ['tienen que ser distintos', { destinationLocationId: 'almacen' }],
  ['La ubicación de tránsito es virtual', { destinationLocationId: 'shop:transito' }],
  ['Salir sin guía de remisión exige un motivo.', { waiveDispatchGuide: { reason: ' ' } }],
])('refuses with "%s" and moves nothing', async (message, fields) => {
  await buy(5, 2);
  await buy(1, 100, 'phone', ['A']);
  await cancelTransfer(shop, {
    ...manager(),
    transferId: (await shipTransfer(shop, request(1))).transferId,
    reason: 'Prueba',
  });
  const before = await shop.readModelStore.listStockMovements('shop');
  await expect(transferStock(shop, request(1, fields))).rejects.toThrow(message);
  await expect(shipTransfer(shop, request(1, fields))).rejects.toThrow(message);
  expect(await shop.readModelStore.listStockMovements('shop')).toEqual(before);
});

it('goods without layers stay where they are', async () => {
  await recordStockEntry(shop, { ...manager(), productId: 'arroz', locationId: 'almacen', quantity: 2 });
  const entry = { ...manager(), productId: 'arroz', locationId: 'almacen', type: 'in', sourceId: 'x' } as const;
  await recordStockMovement(shop, { ...entry, quantity: 3, sourceType: 'purchase', skipLayer: true });
  await expect(transferStock(shop, request(5))).rejects.toThrow('no tiene capas de stock suficientes');
  expect(await balance('almacen')).toBe(5);
});
