import { beforeEach, describe, expect, it, test } from 'vitest';
import { createTestShop, type TestShop } from '../../testing/shop';
import { saveSaleWithoutStock, saveTestProduct } from '../../testing/stock';
import type { DomainEvent } from '../../types/events';
import type { PurchaseDocumentType, ReceivedLineInput, RecordIncompleteReceipt } from '../../types/purchases';
import { projectEvent } from '../project/project-event';
import { recordLandedCost } from './landed-costs';
import {
  addPurchaseOrderItem,
  approvePurchaseOrder,
  cancelPurchaseOrder,
  closePurchaseOrderShort,
  createPurchaseOrder,
} from './purchase-orders';
import { recordDirectPurchase } from './purchases';
import {
  addIncompleteReceiptItem,
  adjustReceiptLineQuantity,
  updateReceivedPurchaseItemCost,
} from './reception-corrections';
import {
  approveReceipt,
  cancelPurchase,
  completePurchase,
  discardDraftReceipt,
  finalizeDraftReceipt,
  recordIncompleteReceipt,
  saveDraftReceipt,
} from './receptions';

let shop: TestShop;
let who: ReturnType<TestShop['as']> & { terminalSeries: string; locationId: string };

beforeEach(async () => {
  shop = await createTestShop();
  who = { ...shop.as('supervisor'), terminalSeries: '01', locationId: 'tienda' };
  await saveTestProduct(shop, { productId: 'arroz', standardCost: 9.5 });
  await saveTestProduct(shop, { productId: 'leche', esPerecedero: true });
  for (const location of [shop.tienda, shop.almacen]) {
    await shop.readModelStore.saveLocation({ ...location, siteId: 'centro' });
  }
});

const arroz = (quantity: number, unitCost = 0, fields: Partial<ReceivedLineInput> = {}) => ({
  productId: 'arroz',
  quantity,
  unitCost,
  ...fields,
});

const receive = (lines: ReceivedLineInput[], fields: Partial<RecordIncompleteReceipt> = {}) =>
  recordIncompleteReceipt(shop, { ...who, supplierName: 'Lima', lines, ...fields });

const stockOf = async (productId: string, locationId = 'tienda') =>
  (await shop.readModelStore.getStockBalance('shop', productId, locationId))?.quantity ?? 0;

/** The types of the events that other terminals will hear. */
const announced = async () =>
  (await shop.adapters.syncOutboxStore.listPending(1000, 'shop')).map((event) => event.type);

async function approvedOrder(quantity: number, unitCost = 118) {
  const { purchaseOrderId } = await createPurchaseOrder(shop, { ...who, supplierName: 'Lima' });
  const priced = { sku: 'A', name: 'arroz', taxRate: 0.18, costIncludesTax: true, unitCode: 'NIU' };
  const item = { ...priced, productId: 'arroz', quantity, unitCost };
  await addPurchaseOrderItem(shop, { ...who, purchaseOrderId, item });
  await approvePurchaseOrder(shop, { ...who, purchaseOrderId });
  return purchaseOrderId;
}

describe('goods without their invoice', () => {
  test.each<[string, PurchaseDocumentType, boolean, number]>([
    ['the order’s price, net of an IGV that comes back', 'factura', true, 60],
    ['the order’s price, all of it cost', 'boleta', true, 70.8],
    ['the standard cost', 'factura', false, 57],
  ])('enter at %s', async (_case, documentType, ordered, unitCost) => {
    const purchaseOrderId = ordered ? await approvedOrder(10, 11.8) : undefined;
    const box = arroz(1, 0, { unitCode: 'CAJ', conversionFactor: 6 });
    const reception = await receive([box], { documentType, purchaseOrderId });
    expect(reception.items[0]?.unitCost).toBeCloseTo(unitCost, 10);
    const [layer] = await shop.readModelStore.listInventoryLayersBySource('shop', reception.purchaseId, '1');
    expect(layer).toMatchObject({ unitCostProvisional: true, remainingQuantity: 6 });
    expect(layer?.unitCost).toBeCloseTo(unitCost / 6, 10);
  });

  it('enter at the price of their own line if boxes and loose units were ordered', async () => {
    const { purchaseOrderId } = await createPurchaseOrder(shop, { ...who, supplierName: 'Lima' });
    const priced = { productId: 'arroz', sku: 'A', name: 'arroz', taxRate: 0, quantity: 2 };
    const box = { unitCode: 'CAJ', conversionFactor: 6 };
    for (const item of [
      { ...priced, ...box, unitCost: 54 },
      { ...priced, unitCode: 'NIU', unitCost: 11 },
    ]) {
      await addPurchaseOrderItem(shop, { ...who, purchaseOrderId, item });
    }
    await approvePurchaseOrder(shop, { ...who, purchaseOrderId });
    const { items } = await receive([arroz(1, 0, box), arroz(1)], { purchaseOrderId, documentType: 'boleta' });
    expect(items.map(({ unitCost }) => unitCost)).toEqual([54, 11]);
  });

  test.each<[string, Partial<RecordIncompleteReceipt>]>([
    ['La recepción necesita al menos una línea.', { lines: [] }],
    ['La fecha de recepción no puede ser futura.', { receivedAt: '2999-01-01' }],
    ['El costo unitario no puede ser negativo.', { lines: [{ productId: 'arroz', quantity: 1 } as ReceivedLineInput] }],
    [
      'Un producto perecedero necesita su fecha de vencimiento.',
      { lines: [arroz(1), { ...arroz(1), productId: 'leche' }] },
    ],
  ])('are refused whole: %s', async (message, fields) => {
    await expect(receive([arroz(1)], fields)).rejects.toThrow(message);
    expect(await shop.readModelStore.listPurchases('shop')).toEqual([]);
    expect(await announced()).toEqual([]);
  });

  it('cover goods that were sold before they came', async () => {
    const sale = await saveSaleWithoutStock(shop, {
      saleId: 's',
      productId: 'arroz',
      locationId: 'tienda',
      provisionalQuantity: 3,
    });
    await receive([arroz(2, 1), arroz(4, 1)]);
    const covered = await shop.readModelStore.getSaleById(sale.saleId);
    expect(covered?.items[0]?.provisionalReconciledQuantity).toBe(3);
  });

  it('may be stored in another place of the same site, but not of another one', async () => {
    const { purchaseId } = await receive([arroz(1, 1, { locationId: 'almacen' }), arroz(2, 1)]);
    expect([await stockOf('arroz', 'almacen'), await stockOf('arroz')]).toEqual([1, 2]);
    await shop.readModelStore.saveLocation({ ...shop.almacen, siteId: 'norte' });
    const line = arroz(1, 1, { locationId: 'almacen' });
    await expect(addIncompleteReceiptItem(shop, { ...who, purchaseId, line })).rejects.toThrow('es de otro local');
  });
});

describe('receptions that a supervisor approves', () => {
  it('enter their goods once, even if another till approves before it hears that they are in stock', async () => {
    await shop.configure({ receiptApprovalMode: 'signoff' });
    const other = await createTestShop({ terminalId: 'till-2', config: { receiptApprovalMode: 'signoff' } });
    await saveTestProduct(other, { productId: 'arroz' });
    const hear = async (till: TestShop, events: DomainEvent[]) => {
      for (const event of events) await projectEvent(till.readModelStore, event, till.tenantConfigStore);
    };
    const { purchaseId } = await receive([arroz(5, 1), arroz(2, 1)]);
    const news = await shop.adapters.syncOutboxStore.listPending(100);
    const ofStock = ({ type }: DomainEvent) => type === 'StockMovementRecorded';
    await hear(
      other,
      news.filter((event) => !ofStock(event)),
    );
    await approveReceipt(other, { ...other.as('supervisor'), purchaseId });
    await hear(other, news.filter(ofStock));
    await hear(shop, await other.adapters.syncOutboxStore.listPending(100));
    for (const till of [shop, other]) {
      expect(await till.readModelStore.getStockBalance('shop', 'arroz', 'tienda')).toMatchObject({ quantity: 7 });
      const layers = await till.readModelStore.listInventoryLayersByProduct('shop', 'arroz', true);
      expect(layers.map(({ remainingQuantity }) => remainingQuantity).sort()).toEqual([2, 5]);
    }
  });

  it('don’t enter the stock until then, and each line enters once', async () => {
    await shop.configure({ receiptApprovalMode: 'gating' });
    const { purchaseId } = await receive([arroz(5, 1)]);
    const added = { purchaseId, line: arroz(2, 1) };
    await addIncompleteReceiptItem(shop, { ...who, ...added });
    await adjustReceiptLineQuantity(shop, { ...who, purchaseId, lineIndex: 0, newQuantity: 4, reason: 'Conteo' });
    expect(await stockOf('arroz')).toBe(2);
    const freight = { purchaseIds: [purchaseId], lines: [{ concept: 'Flete', amount: 9, hasInvoice: false }] };
    await expect(recordLandedCost(shop, { ...who, ...freight })).rejects.toThrow('con stock ingresado');
    await expect(completePurchase(shop, { ...who, purchaseId })).rejects.toThrow('aprobada por un supervisor');

    await approveReceipt(shop, { ...who, purchaseId });
    expect(await stockOf('arroz')).toBe(6);
    await expect(approveReceipt(shop, { ...who, purchaseId })).rejects.toThrow('Solo una recepción recibida');
  });

  it('are completed with their stock when the shop stops asking for approval', async () => {
    await shop.configure({ receiptApprovalMode: 'gating' });
    const { purchaseId } = await receive([arroz(5, 1)]);
    await shop.configure({ receiptApprovalMode: 'off' });
    await completePurchase(shop, { ...who, purchaseId });
    expect(await stockOf('arroz')).toBe(5);
  });
});

it('a draft keeps its number, replaces its lines and enters when it is finished', async () => {
  const first = await saveDraftReceipt(shop, {
    ...who,
    supplierName: 'Lima',
    documentNumber: 'F-1',
    lines: [arroz(9)],
  });
  const { purchaseId } = first;
  const draft = await saveDraftReceipt(shop, { ...who, purchaseId, lines: [arroz(1), arroz(2)] });
  expect(draft).toMatchObject({ internalNumber: 'R-01-000001', supplierName: '', documentNumber: undefined });
  expect([await stockOf('arroz'), draft.totals]).toEqual([0, { subtotal: 28.5, taxTotal: 5.13, total: 33.63 }]);
  expect((await finalizeDraftReceipt(shop, { ...who, purchaseId })).incompleteReason).toBe('missing_supplier');
  expect(await stockOf('arroz')).toBe(3);
  await expect(discardDraftReceipt(shop, { ...who, purchaseId })).rejects.toThrow('Solo una recepción en borrador');
  await expect(cancelPurchase(shop, { ...who, purchaseId, reason: 'x' })).rejects.toThrow('No se cancela');
});

describe('an order', () => {
  it('is received once all its goods have come, and then takes no more', async () => {
    const purchaseOrderId = await approvedOrder(10);
    const buy = (quantity: number) =>
      recordDirectPurchase(shop, { ...who, supplierName: 'Lima', purchaseOrderId, lines: [arroz(quantity, 100)] });
    const status = async () => (await shop.readModelStore.getPurchaseOrderById(purchaseOrderId))?.status;
    await buy(4);
    expect(await status()).toBe('partially_received');
    await buy(6);
    expect(await status()).toBe('received');
    await expect(buy(1)).rejects.toThrow('Solo se recibe contra una orden aprobada.');
    expect(await stockOf('arroz')).toBe(10);
  });

  it('can’t be cancelled once goods have come, even without their invoice', async () => {
    const cancel = (purchaseOrderId: string) => cancelPurchaseOrder(shop, { ...who, purchaseOrderId, reason: 'Ya no' });
    const purchaseOrderId = await approvedOrder(10);
    await receive([arroz(4)], { purchaseOrderId });
    await expect(cancel(purchaseOrderId)).rejects.toThrow('Esta orden ya recibió mercadería');
    await receive([arroz(6)], { purchaseOrderId });
    await expect(cancel(purchaseOrderId)).rejects.toThrow('No se cancela una orden que ya se recibió.');
    expect(await cancel(await approvedOrder(10))).toMatchObject({ status: 'cancelled' });
  });

  it.each([
    ['closed', closePurchaseOrderShort, 'Esa orden se cerró'],
    ['cancelled', cancelPurchaseOrder, 'Solo se recibe contra una orden aprobada.'],
  ])('that was %s after a draft was begun no longer takes its goods', async (_, end, message) => {
    const purchaseOrderId = await approvedOrder(10);
    const { purchaseId } = await saveDraftReceipt(shop, { ...who, purchaseOrderId, lines: [arroz(4)] });
    await end(shop, { ...who, purchaseOrderId, reason: 'No hay más' });
    await expect(finalizeDraftReceipt(shop, { ...who, purchaseId })).rejects.toThrow(message);
    expect(await stockOf('arroz')).toBe(0);
    // It may still come without the order.
    await saveDraftReceipt(shop, { ...who, purchaseId, lines: [arroz(4)] });
    await finalizeDraftReceipt(shop, { ...who, purchaseId });
    expect(await stockOf('arroz')).toBe(4);
  });

  it('takes nothing once it was closed short', async () => {
    const purchaseOrderId = await approvedOrder(10);
    await closePurchaseOrderShort(shop, { ...who, purchaseOrderId, reason: 'No hay' });
    await expect(receive([arroz(1)], { purchaseOrderId })).rejects.toThrow('Esa orden se cerró');
  });
});

test('the shop’s or the supplier’s rule decides whether goods need an order', async () => {
  await shop.configure({ procurementMode: 'purchase_order_required' });
  await expect(receive([arroz(1)])).rejects.toThrow('A este proveedor hay que pedirle con orden de compra.');
});

describe('corrections before the invoice', () => {
  it('of the quantity move the line’s own goods, and other terminals hear of it', async () => {
    await receive([arroz(3, 1)]);
    const { purchaseId } = await receive([arroz(10, 5)]);
    const adjust = (newQuantity: number) =>
      adjustReceiptLineQuantity(shop, { ...who, purchaseId, lineIndex: 0, newQuantity, reason: ' Conteo ' });
    const before = (await announced()).length;
    const corrected = await adjust(8);
    expect((await announced()).slice(before)).toEqual(['PurchaseReceiptQuantityAdjusted', 'StockMovementRecorded']);
    expect(corrected).toMatchObject({
      totals: { subtotal: 40 },
      corrections: [{ previousQuantity: 10, newQuantity: 8, reason: 'Conteo', productName: 'arroz' }],
    });
    const layers = await shop.readModelStore.listInventoryLayersByProduct('shop', 'arroz', true);
    expect(layers.map((layer) => [layer.unitCost, layer.remainingQuantity])).toEqual([
      [1, 3],
      [5, 8],
    ]);
    await adjust(12);
    expect(await stockOf('arroz')).toBe(15);
    await expect(adjust(12)).rejects.toThrow('La cantidad no cambió.');
    await expect(adjust(12.0001)).rejects.toThrow('tiene que ser mayor a cero');
  });

  it('of the cost are possible once, and never for goods with an expiry date', async () => {
    const dated = { ...arroz(1, 2), productId: 'leche', expiresAt: '2027-01-01' };
    const { purchaseId } = await receive([arroz(10, 10), dated]);
    const correct = (lineIndex: number) =>
      updateReceivedPurchaseItemCost(shop, { ...who, purchaseId, lineIndex, newUnitCost: 12.5, newTaxRate: 0.18 });
    expect((await correct(0)).items[0]).toMatchObject({ lineSubtotal: 125, lineTotal: 147.5 });
    const [movement] = await shop.readModelStore.listStockMovementsBySource('shop', purchaseId);
    expect(movement).toMatchObject({ sourceType: 'cost_reconciliation', quantity: 0, valueDelta: 25 });
    await expect(correct(0)).rejects.toThrow('Esta línea no tiene costo provisional que corregir');
    await expect(correct(1)).rejects.toThrow('Una línea con lote, serie o vencimiento');
    await expect(correct(2)).rejects.toThrow('Purchase line index out of range.');
  });
});

it('who only receives goods may not correct or approve them', async () => {
  const receiver = shop.as('cashier', { permissions: ['receive_goods'] });
  const { purchaseId } = await receive([arroz(1)], receiver);
  await expect(approveReceipt(shop, { ...receiver, purchaseId })).rejects.toThrow('un supervisor');
  const elsewhere = shop.as('cashier', { permissions: ['receive_goods'], locationIds: ['almacen'] });
  await expect(receive([arroz(1)], elsewhere)).rejects.toThrow('Ese almacén no está habilitado para ti.');
});
