import { beforeEach, expect, it } from 'vitest';
import { aSale, aSaleLine, aSaleReturn } from '../../testing/records';
import { createTestShop, type TestShop } from '../../testing/shop';
import type { SaleReadModel } from '../../types/sales';
import { listReturnableSales, listReturns, listSales } from './sale-lists';

const names = { terminalLabel: (id: string) => `Caja ${id}`, operatorName: () => 'Rosa' };
const total = (amount: number) => ({ subtotal: amount, taxTotal: 0, total: amount });

let shop: TestShop;
beforeEach(async () => {
  shop = await createTestShop();
});

const save = (saleId: string, fields: Partial<SaleReadModel> = {}) =>
  shop.readModelStore.saveSale(aSale(saleId, fields));
const onDay = (day: number) => new Date(Date.UTC(2026, 0, day)).toISOString();
const rowOf = async (saleId: string) => (await listSales(shop, 'shop', names)).find((row) => row.saleId === saleId);

it('lists the newest hundred sales and all older ones that are unfinished', async () => {
  for (let day = 10; day < 160; day += 1) await save(`sale-${day}`, { createdAt: onDay(day) });
  await save('held', { createdAt: onDay(1), status: 'open' });
  await save('to deliver', { createdAt: onDay(2), deliveryStatus: 'pending' });
  await save('handed over', { createdAt: onDay(3), deliveryStatus: 'delivered' });
  const ids = (await listSales(shop, 'shop', names)).map(({ saleId }) => saleId);
  expect(ids).toHaveLength(102);
  expect([ids[0], ...ids.slice(-3)]).toEqual(['sale-159', 'sale-60', 'to deliver', 'held']);
  expect(await listReturnableSales(shop, 'shop')).toHaveLength(152);
});

it('lists all sales of some days on the shop’s own calendar', async () => {
  for (let minute = 10; minute < 60; minute += 1) {
    await save(`night ${minute}`, { createdAt: `2026-03-06T04:${minute}:00.000Z` }); // still the 5th in Lima
    await save(`noon ${minute}`, { createdAt: `2026-03-05T17:${minute}:00.000Z` });
    await save(`evening ${minute}`, { createdAt: `2026-03-05T22:${minute}:00.000Z` });
  }
  await save('early', { createdAt: '2026-03-05T04:59:59.999Z' });
  await save('late', { createdAt: '2026-03-06T05:00:00.000Z' });
  const rows = await listSales(shop, 'shop', names, { from: '2026-03-05', to: '2026-03-05' });
  expect(rows).toHaveLength(150);
  expect([rows[0]?.saleId, rows.at(-1)?.saleId]).toEqual(['night 59', 'noon 10']);
  expect(await listSales(shop, 'shop', names, { from: '2026-03-04', to: '2026-03-06' })).toHaveLength(152);
});

it.each([
  [[60, 39.99], 'full'],
  [[60, 39.98], 'partial'],
  [[], undefined],
])('a sale of 100 with returns of %j came back: %s', async (returned, expected) => {
  await save('sale', { totals: total(100) });
  for (const amount of returned) {
    await shop.readModelStore.saveSaleReturn(aSaleReturn(`return of ${amount}`, { totals: total(amount) }));
  }
  expect((await rowOf('sale'))?.returned).toBe(expected);
});

it('tells what a sale still owes and where, and how far its prices went down', async () => {
  await shop.readModelStore.saveLocation({ ...shop.tienda, siteId: 'centro' });
  await save('sale', {
    deliveryStatus: 'partial',
    items: [
      aSaleLine('leche', { listUnitPrice: 2.5, quantity: 3, baseQuantity: 3, deliveredQuantity: 3 }),
      aSaleLine('pan', { provisionalQuantity: 1, provisionalBasis: 'zero' }),
      aSaleLine('sal', { shipFromSiteId: 'norte' }),
      aSaleLine('sal'),
    ],
  });
  expect(await rowOf('sale')).toMatchObject({
    terminalName: 'Caja till-1',
    operatorName: 'Rosa',
    deliverySiteIds: ['centro', 'norte'],
    discountAmount: 1.5,
    negativePending: true,
    negativeZeroBasis: true,
  });
  expect((await listReturnableSales(shop, 'shop'))[0]?.products.map(({ name }) => name)).toEqual([
    'leche',
    'pan',
    'sal',
  ]);
});

it('expects no purchase for a voided sale of goods that weren’t there', async () => {
  await save('sale', {
    status: 'voided',
    items: [aSaleLine('pan', { provisionalQuantity: 1, provisionalBasis: 'zero' })],
  });
  expect(await rowOf('sale')).toMatchObject({ negativePending: false, negativeZeroBasis: false });
});

it('shows the numbers that are printed on the customer’s documents', async () => {
  const fiscal = { tipo: 'boleta', serie: 'B001', numero: '7', status: 'accepted', emittedAt: onDay(1) } as const;
  const advance = { advanceId: 'a', documentNumber: 'AD-1', amount: 5, at: onDay(1), by: 'rosa' };
  await save('paid', { fiscal, advances: [{ ...advance, fiscal: { ...fiscal, numero: '6' } }] });
  expect(await rowOf('paid')).toMatchObject({ advanceFiscal: ['B001-00000006'] });
  expect(await listReturnableSales(shop, 'shop')).toMatchObject([{ fiscalNumber: 'B001-00000007' }]);
});

it('names a return’s sale, also one without a number', async () => {
  await save('sale-12ab9');
  await save('next', { documentNumber: 'V-01-000002' });
  const store = shop.readModelStore;
  await store.saveSaleReturn(aSaleReturn('first', { originalSaleId: 'sale-12ab9', aplicadoAVenta: 'next' }));
  await store.saveSaleReturn(aSaleReturn('second', { originalSaleId: 'next', createdAt: onDay(9) }));
  expect((await listReturns(shop, 'shop')).map((row) => row.saleNumber)).toEqual(['V-01-000002', '#12AB9']);
  expect(await listReturns(shop, 'shop', 'first')).toMatchObject([
    { aplicadoAVenta: { saleId: 'next', documentNumber: 'V-01-000002' }, total: 2, items: [{ credit: 2 }] },
  ]);
  expect(await listReturns(shop, 'another shop', 'first')).toEqual([]);
});
