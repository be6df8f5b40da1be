import { beforeEach, expect, it } from 'vitest';
import { createTestShop, type TestShop } from '../../testing/shop';
import { saveTestProduct } from '../../testing/stock';
import type { DomainEvent } from '../../types/events';
import type { ReadModelStore } from '../../types/read-model-store';
import { projectEvent } from '../project/project-event';
import { cancelSupplierInvoice, createSupplierInvoice } from '../purchasing/supplier-invoices';
import { getProductLedger } from './inventory-views';
import version10 from './version-1-0.json';

/*
 * A terminal's file and the news of another one, as version 1.0 wrote them. Ten of rice came at 4.00. One till spread a
 * freight of 1.00 a unit over them, the other, which hadn't heard, one of 2.00. Six were sold. Ten of milk came by an
 * invoice whose price was mistyped: 120.00 for 12.00. Two were sold.
 */

let shop: TestShop;

beforeEach(async () => {
  shop = await createTestShop();
  for (const productId of ['arroz', 'leche']) await saveTestProduct(shop, { productId });
  for (const [save, records] of Object.entries(version10.records)) {
    const keep = shop.readModelStore[save as keyof ReadModelStore] as (record: object) => Promise<void>;
    for (const record of records) await keep(record);
  }
});

/** What the kardex says that the goods are worth, and what those sold cost in all. */
async function books(productId: string) {
  const store = shop.readModelStore;
  const exits = (await store.listStockMovementsByProduct('shop', productId)).filter(({ type }) => type === 'out');
  const variances = (await store.listCostVariances('shop')).filter((variance) => variance.productId === productId);
  const { rows } = await getProductLedger(shop, 'shop', productId);
  return {
    stock: rows[0]?.balanceValue,
    sold:
      exits.reduce((sum, { quantity, unitCost = 0 }) => sum + quantity * unitCost, 0) +
      variances.reduce((sum, { varianceAmount }) => sum + varianceAmount, 0),
  };
}

it.each([
  ['in their order', version10.news],
  ['the freight first', version10.news.toReversed()],
])('a freight that another till told anew replaces the first, heard %s', async (_, news) => {
  expect(await books('arroz')).toEqual({ stock: 30, sold: 20 });
  for (const event of news) await projectEvent(shop.readModelStore, event as DomainEvent, shop.tenantConfigStore);
  expect(await books('arroz')).toEqual({ stock: 24, sold: 36 });
});

it('an invoice entered again puts right what the first one told', async () => {
  const who = shop.as('supervisor');
  expect(await books('leche')).toEqual({ stock: 960, sold: 240 });
  const [first] = await shop.readModelStore.listSupplierInvoices('shop');
  if (!first?.lines) return expect.unreachable();
  await cancelSupplierInvoice(shop, { ...who, invoiceId: first.invoiceId, reason: 'Mal digitada' });
  const lines = first.lines.map((line) => ({ ...line, unitPrice: 12, lineTotal: 120 }));
  const totals = { subtotal: 120, taxTotal: 21.6, total: 141.6 };
  await createSupplierInvoice(shop, { ...first, ...who, lines, totals });
  expect(await books('leche')).toEqual({ stock: 96, sold: 24 });
});
