import { beforeEach, describe, expect, it } from 'vitest';
import { createRestockedShop, type RestockedShop } from '../../testing/restocked-shop';
import { enterStock, openTestTill, sell, stockProduct, units } from '../../testing/selling';
import type { ReorderDraftLine, ReorderRuleReadModel } from '../../types/reorder';
import type { SupplierReadModel } from '../../types/suppliers';
import { listGoodsAlerts } from '../alerts';
import { deactivateProduct } from '../catalogue/products';
import { deleteReorderDraft, listReorderDrafts, saveReorderDraft } from './reorder-drafts';
import { generateReorderPurchaseOrders, generateReorderTransfers } from './reorder-generation';
import { setReorderRule } from './reorder-rules';
import { getReorderSuggestions } from './reorder-suggestions';

let shop: RestockedShop;
beforeEach(async () => {
  shop = await createRestockedShop();
  await openTestTill(shop);
});

const setRule = (productId: string, fields: Partial<ReorderRuleReadModel> = {}) =>
  setReorderRule(shop, {
    ...shop.as('supervisor'),
    productId,
    locationId: 'almacen',
    minStock: 0,
    reorderPoint: 10,
    targetStock: 30,
    ...fields,
  });

describe('reorder rules and drafts', () => {
  it('a rule keeps its first date, and only a supervisor sets it', async () => {
    await stockProduct(shop, 'cola');
    const first = await setRule('cola', { preferredSupplierId: 'backus' });
    const second = await setRule('cola', { targetStock: 40, preferredSupplierId: '' });
    expect(second).toMatchObject({ createdAt: first.createdAt, targetStock: 40 });
    expect(second).not.toHaveProperty('preferredSupplierId');
    await expect(setRule('cola', { minStock: -1 })).rejects.toThrow('números de cero o más');
    await expect(setRule('nada')).rejects.toThrow('Producto no encontrado.');
    await expect(setRule('cola', { locationId: 'luna' })).rejects.toThrow('Almacén no encontrado.');
  });

  it('a draft can be continued at any terminal', async () => {
    const line: ReorderDraftLine = {
      productId: 'cola',
      sku: 'COLA',
      name: 'Cola',
      quantity: 2.4,
      unitCost: 1.23456,
      unitCode: 'NIU',
      taxRate: 0.18,
    };
    const save = (lines: ReorderDraftLine[], who = shop.as('supervisor')) =>
      saveReorderDraft(shop, { ...who, draftId: 'd', locationId: 'almacen', supplierName: ' Backus ', lines });
    const draft = await save([line]);
    expect(draft).toMatchObject({ draftId: 'd', supplierName: 'Backus', lines: [{ quantity: 2, unitCost: 1.2346 }] });
    const other = { actor: shop.actor('admin'), terminalId: 'till-2' };
    const changed = await save([{ ...line, quantity: 5, unitCost: Number.NaN }], other);
    expect(changed).toMatchObject({ createdBy: 'supervisor', terminalId: 'till-1', lines: [{ unitCost: 0 }] });
    await expect(save([{ ...line, quantity: 0.4 }])).rejects.toThrow('una cantidad mayor a cero');
    await expect(save([])).rejects.toThrow('al menos una línea');
    const stranger = { ...other, actor: { ...other.actor, tenantId: 'other' } };
    await expect(save([line], stranger)).rejects.toThrow('No se encontró el pedido.');

    await deleteReorderDraft(shop, { ...stranger, draftId: 'd' });
    expect(await listReorderDrafts(shop, 'shop')).toEqual([changed]);
    await deleteReorderDraft(shop, { ...other, draftId: 'd' });
    await deleteReorderDraft(shop, { ...other, draftId: 'd' });
    expect(await listReorderDrafts(shop, 'shop')).toEqual([]);
  });
});

describe('what to buy', () => {
  const supplier = (supplierId: string, fields: Partial<SupplierReadModel> = {}) =>
    shop.readModelStore.saveSupplier({
      tenantId: 'shop',
      supplierId,
      code: supplierId.toUpperCase(),
      name: supplierId,
      active: true,
      createdAt: '',
      updatedAt: '',
      ...fields,
    });

  it('nobody is reminded of a product that the shop no longer sells', async () => {
    await stockProduct(shop, 'cola', 1);
    await setRule('cola');
    await sell(shop, [units('cola', 1)]);
    const needed = async () =>
      (await getReorderSuggestions(shop, 'shop')).filter(({ needsReorder }) => needsReorder).length;
    const alerts = async () =>
      (await listGoodsAlerts(shop, shop.actor('supervisor'))).filter(({ category }) => category === 'restock').length;
    expect([await needed(), await alerts()]).toEqual([1, 1]);
    await deactivateProduct(shop, { ...shop.as('admin'), productId: 'cola' });
    expect([await needed(), await alerts()]).toEqual([0, 0]);
  });

  it('a restocked shop floor asks for nothing: its warehouse buys for what it sells', async () => {
    await stockProduct(shop, 'cola', 42);
    await enterStock(shop, 'cola', 50, { locationId: 'almacen' });
    await enterStock(shop, 'cola', 8, { locationId: 'deposito' });
    await sell(shop, [units('cola', 30)]);
    const rows = async () =>
      (await getReorderSuggestions(shop, 'shop')).map(({ locationId, onHand, needsReorder, suggestedQty }) => [
        locationId,
        onHand,
        needsReorder,
        suggestedQty,
      ]);
    // One is sold a day: it is reordered at 10, and filled up to 24.
    expect(await rows()).toEqual([
      ['tienda', 12, false, 0],
      ['almacen', 70, false, 0],
    ]);
    await sell(shop, [units('cola', 12)]);
    await enterStock(shop, 'cola', 50, {
      locationId: 'almacen',
      type: 'out',
      sourceType: 'merma',
      unitCost: undefined,
    });
    // 42 were sold in 30 days: it is reordered at 14, and filled up to 34.
    expect(await rows()).toEqual([
      ['tienda', 0, false, 0],
      ['almacen', 8, true, 26],
    ]);
    expect(await getReorderSuggestions(shop, 'shop', { locationId: 'almacen' })).toMatchObject([{ suggestedQty: 26 }]);
  });

  it('lists for one location what runs out first, then what it needs most of', async () => {
    for (const [productId, stock, sold] of [
      ['agua', 50, 10],
      ['cola', 12, 10],
      ['pan', 30, 30],
      ['te', 20, 20],
    ] as const) {
      await stockProduct(shop, productId, stock);
      await sell(shop, [units(productId, sold)]);
    }
    const rows = await getReorderSuggestions(shop, 'shop', { locationId: 'tienda' });
    expect(rows.map(({ productId }) => productId)).toEqual(['pan', 'te', 'cola', 'agua']);
  });

  it('orders from each preferred supplier who takes orders, at the cost that the business bears', async () => {
    await supplier('backus');
    await supplier('feria', { procurementMode: 'direct_purchase_only' });
    await supplier('cerrado', { active: false });
    await stockProduct(shop, 'cola', 0, { standardCost: 11.8 });
    await stockProduct(shop, 'agua', 0, { standardCost: 0 });
    for (const productId of ['papa', 'yuca', 'pan', 'sal']) await stockProduct(shop, productId, 0, { standardCost: 1 });
    await setRule('cola', { preferredSupplierId: 'backus' });
    await setRule('cola', { preferredSupplierId: 'backus', locationId: 'deposito', targetStock: 12 });
    await setRule('agua', { preferredSupplierId: 'backus' });
    await setRule('papa', { preferredSupplierId: 'feria' });
    await setRule('yuca', { preferredSupplierId: 'cerrado' });
    await setRule('pan');

    await shop.configure({ taxRegime: 'rus' });
    const result = await generateReorderPurchaseOrders(shop, shop.as('supervisor'));
    expect(result).toMatchObject({
      created: [{ supplierId: 'backus', lineCount: 1 }],
      skippedNoSupplier: 3,
      skippedNoCost: 1,
    });
    const [order] = await shop.readModelStore.listPurchaseOrders('shop');
    expect(order).toMatchObject({ status: 'draft', items: [{ productId: 'cola', quantity: 42 }] });
    expect(order?.totals.total).toBeCloseTo(42 * 11.8, 2);
  });

  it('first moves what another site can spare', async () => {
    await shop.readModelStore.saveLocation({ ...shop.almacen, locationId: 'norte', code: 'NORTE', siteId: 'norte' });
    await stockProduct(shop, 'cola', 100);
    await enterStock(shop, 'cola', 25, { locationId: 'almacen' });
    for (const type of ['transit', 'damaged'] as const) {
      await shop.readModelStore.saveLocation({ ...shop.almacen, locationId: type, code: type, siteId: 'norte', type });
      await enterStock(shop, 'cola', 90, { locationId: type });
    }
    await setRule('cola', { locationId: 'norte' });
    await setRule('cola', { reorderPoint: 5 });
    expect(await generateReorderTransfers(shop, shop.as('supervisor'))).toEqual({ transfersCreated: 1, linesTotal: 1 });
    expect(await shop.readModelStore.listTransfers('shop')).toMatchObject([
      {
        sourceLocationId: 'almacen',
        destinationLocationId: 'norte',
        reason: 'Reabastecimiento interno (sugerido)',
        lines: [{ productId: 'cola', quantity: 20 }],
      },
    ]);
  });
});
