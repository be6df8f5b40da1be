import { beforeEach, describe, expect, it } from 'vitest';
import { createTestShop, type TestShop } from '../../testing/shop';
import { createPriceList, listPriceLists, setPriceListActive, updatePriceList } from './price-lists';

describe('price lists', () => {
  let shop: TestShop;
  beforeEach(async () => {
    shop = await createTestShop();
  });
  const create = (code: string) => createPriceList(shop, { ...shop.as('supervisor'), code, name: ' Mayorista ' });

  it('keeps codes unique, also against lists switched off', async () => {
    const list = await create(' vip ');
    expect(list).toMatchObject({ code: 'VIP', name: 'Mayorista', adjustmentPct: 0, items: [], active: true });
    await setPriceListActive(shop, { ...shop.as('supervisor'), priceListId: list.priceListId, active: false });
    expect(await listPriceLists(shop, shop.tenantId)).toEqual([]);
    await expect(create('vip')).rejects.toThrow('Ya existe una lista de precios con el código "VIP".');
  });

  it('changes what the command carries and tells the other terminals all of it', async () => {
    const { priceListId } = await create('VIP');
    const change = { ...shop.as('supervisor'), priceListId, code: 'vip', adjustmentPct: -12.345 };
    expect(await updatePriceList(shop, change)).toMatchObject({
      code: 'VIP',
      name: 'Mayorista',
      adjustmentPct: -12.34,
    });
    const events = await shop.eventStore.listByAggregate(priceListId);
    expect(events.at(-1)).toMatchObject({
      type: 'PriceListUpdated',
      payload: { priceListId, code: 'VIP', name: 'Mayorista', adjustmentPct: -12.34, items: [] },
    });
  });

  it('refuses cashiers and lists of other companies', async () => {
    await expect(createPriceList(shop, { ...shop.as('cashier'), code: 'A', name: 'A' })).rejects.toThrow(
      'un supervisor',
    );
    const { priceListId } = await create('VIP');
    const stranger = { ...shop.as('admin', { tenantId: 'other' }), priceListId, name: 'X' };
    await expect(updatePriceList(shop, stranger)).rejects.toThrow('Lista de precios no encontrada.');
  });
});
