import { beforeEach, expect, it } from 'vitest';
import { buildDefaultTenantConfig } from '../../domain/settings/tenant-config';
import { lendSchema } from '../../testing/postgres-shop';
import { aLayer, aMovement, aProduct, aSale, aSaleReturn } from '../../testing/records';
import { createPostgresCoreAdapters, type PostgresCoreAdapters } from './adapters';
import type { ConnectionPool } from './connections';
import { createCompanyTables } from './schema';

let pool: ConnectionPool;
let adapters: PostgresCoreAdapters;
let store: PostgresCoreAdapters['readModelStore'];
beforeEach(async () => {
  pool = await lendSchema();
  adapters = createPostgresCoreAdapters(pool);
  store = adapters.readModelStore;
});

const at = '2026-01-05T10:00:00.000Z';

it('sales are read with all their fields but no empty lists, in the order asked for', async () => {
  const plain = aSale('a', { priceListId: 'mayorista', fiscalOptOut: true, createdAt: 'as written' });
  const detraction = {
    tipo: 'servicio' as const,
    tipoLabel: '',
    codigo: '022',
    porcentaje: 12,
    monto: 12,
    cuenta: '',
    medioPago: '',
  };
  const invoiced = aSale('b', { detraction, creditInstallments: [{ fecha: '2026-02-01', monto: 88 }] });
  await store.saveSale({ ...plain, advances: [], transferIds: [], creditInstallments: [] });
  await store.saveSale(invoiced);
  expect(await store.getSalesByIds(['b', 'a', 'nothing', 'b'])).toStrictEqual([invoiced, plain, invoiced]);
  const { rows } = await pool.query(
    'SELECT invoice_terms, advances::text, transfer_ids FROM core_sales ORDER BY sale_id',
  );
  expect(rows[0]).toEqual({ invoice_terms: null, advances: 'null', transfer_ids: null });
});

it.each([
  ['its fee alone', { restockingFee: 2 }],
  ['a voucher', { storeCreditVoucher: 'VALE-1' }],
  ['what it paid off', { aplicadoAVenta: 'sale-2', refunds: [{ methodCode: 'cash', amount: 1 }] }],
  ['one refund', { refund: { methodCode: 'cash', amount: 2 }, restockingFee: 0 }],
  ['no money', {}],
])('a return keeps %s', async (_, money) => {
  const { refunds, ...bare } = aSaleReturn('r');
  const given = { ...bare, ...money };
  await store.saveSaleReturn(given);
  expect(await store.getSaleReturnById('r')).toStrictEqual(given);
});

it('finds a barcode on the product first, then on its presentations, on active products only', async () => {
  const packed = (fields: object) => ({ unitCode: 'BX', conversionFactor: 12, salePrice: 9, ...fields });
  await store.saveProduct(aProduct('extra', { presentations: [packed({ extraGtins: ['775', 'Abc'] })] }));
  const find = async (code: string) => (await store.getProductByGtin('shop', code))?.productId;
  expect([await find(' 775 '), await find('abc'), await find('')]).toEqual(['extra', undefined, undefined]);
  await store.saveProduct(aProduct('box', { presentations: [packed({}), packed({ gtin: '775' })] }));
  expect(await find('775')).toBe('box');
  await store.saveProduct(aProduct('own', { gtin: '775' }));
  expect(await find('775')).toBe('own');
  await store.saveProduct(aProduct('own', { gtin: '775', active: false }));
  expect(await find('775')).toBe('box');
  expect((await store.getProductBySku('shop', ' own '))?.productId).toBe('own');
});

it('a missing field is read as its usual value, and a later save keeps the time of creation', async () => {
  const { returnable, saleQuantityStep, taxAffectation, attributes, ...bare } = aProduct('p', { defaultTaxRate: 0 });
  await store.saveProduct(bare as ReturnType<typeof aProduct>);
  const usual = { returnable: true, saleQuantityStep: 1, taxAffectation: 'inafecto', attributes: [] };
  expect(await store.getProductById('p')).toStrictEqual({ ...bare, ...usual });
  const list = { tenantId: 'shop', priceListId: 'l', code: 'L', name: 'L', adjustmentPct: 0, items: [], active: true };
  await store.savePriceList({ ...list, createdAt: '2026-01-05T05:00:00-05:00', updatedAt: at });
  await store.savePriceList({ ...list, createdAt: '2027-01-01T00:00:00.000Z', updatedAt: at });
  expect(await store.getPriceListById('l')).toStrictEqual({ ...list, createdAt: at, updatedAt: at });
});

it('movements never change, and layers and balances keep own and consigned goods apart', async () => {
  await store.appendStockMovements([aMovement('m', { serialNumbers: [] }), aMovement('m', { quantity: 9 })]);
  expect(await store.listStockMovements('shop')).toStrictEqual([aMovement('m', { serialNumbers: [] })]);
  const consigned = { ownership: 'consigned', consignmentAgreementId: 'a' } as const;
  await store.saveInventoryLayer(aLayer('own'));
  await store.saveInventoryLayer(aLayer('theirs', consigned));
  const layers = (...filter: ['owned' | 'consigned' | null, string?]) =>
    store.listInventoryLayersByProductLocation('shop', 'leche', 'tienda', ...filter);
  expect(await layers('consigned')).toStrictEqual([aLayer('theirs', consigned)]);
  expect(await layers(null, '')).toStrictEqual([aLayer('own')]);
  const balance = { tenantId: 'shop', productId: 'leche', locationId: 'tienda', quantity: 1.5, updatedAt: at };
  await store.saveStockBalance({ ...balance, ownership: 'owned' });
  await store.saveStockBalance({ ...balance, ...consigned });
  expect(await store.getStockBalance('shop', 'leche', 'tienda')).toStrictEqual({ ...balance, ownership: 'owned' });
  expect(await store.listStockBalancesByProductLocation('shop', 'leche', 'tienda')).toHaveLength(2);
});

it('numbers documents one after the other, and always above a number seen elsewhere', async () => {
  const next = () => store.nextDocumentNumber('shop', 'sale', '01');
  expect(await Promise.all([next(), next()])).toEqual(expect.arrayContaining([1, 2]));
  await store.observeDocumentNumber('shop', 'sale', '01', 10);
  await store.observeDocumentNumber('shop', 'sale', '01', 5);
  expect(await next()).toBe(11);
});

it('an older configuration never replaces a newer one, and an empty column is read as its usual policy', async () => {
  const { tenantConfigStore: configs } = adapters;
  const config = buildDefaultTenantConfig('shop');
  await configs.saveTenantConfig({ ...config, restockingFeePolicy: undefined, layawayDays: 1 }, at);
  await configs.saveTenantConfig({ ...config, layawayDays: 2 }, '2026-01-04T10:00:00.000Z');
  expect((await configs.getByTenantId('shop'))?.layawayDays).toBe(1);
  await configs.saveTenantConfig({ ...config, operationMode: 'invoicing_only' }, at);
  expect(await configs.getByTenantId('shop')).toMatchObject({ layawayDays: 30, operationMode: 'invoicing_only' });
  expect(await configs.getVersion('shop')).toBe(at);
  await pool.query(`UPDATE core_tenant_config SET sale_prices_include_igv = NULL, require_shift_login = NULL,
    category_code_generation = '', operation_mode = 'full'`);
  const read = await configs.getByTenantId('shop');
  expect(read).toMatchObject({
    salePricesIncludeIgv: true,
    requireShiftLogin: false,
    categoryCodeGeneration: 'manual',
  });
  expect(read).not.toHaveProperty('operationMode');
  expect(await configs.getByTenantId('other')).toBeNull();
});

it('an older table gets the columns that it lacks at the next start, and no other table is altered', async () => {
  const altered = () =>
    pool.query(`SELECT xmin::text AS at, relname FROM pg_class WHERE relnamespace = current_schema()::regnamespace
                AND relkind = 'r' ORDER BY relname`);
  await pool.query('ALTER TABLE core_products DROP COLUMN detraction_code, DROP COLUMN sku');
  const before = await altered();
  await createCompanyTables(pool);
  const after = await altered();
  const changed = after.rows.filter((row, place) => JSON.stringify(row) !== JSON.stringify(before.rows[place]));
  expect(changed).toMatchObject([{ relname: 'core_products' }]);
  await store.saveProduct(aProduct('p', { detractionCode: '022' }));
  expect(await store.getProductBySku('shop', 'P')).toMatchObject({ detractionCode: '022' });
});

it('text that the database refuses is corrected quickly, even if it is long', async () => {
  const value = `${'\\'.repeat(50_000)}\0\ud800 \\u0000`;
  const began = process.cpuUsage(); // a clock would count what else the machine does
  await store.saveProduct(aProduct('p', { attributes: [{ attributeId: 'a', code: 'a', value }] }));
  expect(process.cpuUsage(began).user).toBeLessThan(500_000);
  const stored = await store.getProductById('p');
  expect(stored?.attributes[0]?.value).toBe(`${'\\'.repeat(50_000)}\ufffd\ufffd \\u0000`);
});
