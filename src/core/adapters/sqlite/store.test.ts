import DatabaseFile from 'better-sqlite3';
import { beforeEach, describe, expect, test } from 'vitest';
import { buildDefaultTenantConfig } from '../../domain/settings/tenant-config';
import { aLayer, aMovement, aProduct, aSale } from '../../testing/records';
import type { DomainEvent } from '../../types/events';
import type { SupplierInvoiceReadModel } from '../../types/supplier-invoices';
import * as recordTables from './record-tables';
import { records } from './records';
import { Statements } from './statements';
import { createSqliteCoreStore, type SqliteCoreStore } from './store';
import type { RecordTable } from './table';

let db: DatabaseFile.Database;
let store: SqliteCoreStore;

beforeEach(() => {
  db = new DatabaseFile(':memory:');
  store = createSqliteCoreStore(db);
});

const event = (eventId: string, fields: Partial<DomainEvent> = {}): DomainEvent => ({
  tenantId: 'shop',
  eventId,
  idempotencyKey: eventId,
  aggregateId: 'sale',
  aggregateType: 'sale',
  schemaVersion: '1',
  type: 'SaleCreated',
  payload: { total: 2 },
  deviceTs: '2026-01-01T00:00:00.000Z',
  actorId: 'ana',
  terminalId: 'till-1',
  ...fields,
});

const fieldOf = (column: string) => column.replace(/_(\w)/g, (_, letter: string) => letter.toUpperCase());

type LooseRecord = Record<string, unknown>;

test.each(Object.values(recordTables).map((table) => [table.name, table as unknown as RecordTable<LooseRecord>]))(
  '%s gives back the record as it was saved last',
  async (_name, table) => {
    const kept = records(new Statements(db), table);
    const first: LooseRecord = {
      ...Object.fromEntries(Object.keys(table.columns).map((column) => [fieldOf(column), ` ${column}`])),
      active: true,
      purchaseIds: ['r1', 'r2'],
      lines: [{ quantity: 0.5 }],
    };
    const changed = { ...first, note: 'Ñandú' };
    await kept.save(first);
    await kept.save(changed);
    expect(await kept.get(...table.key.map((column) => ` ${column}`))).toEqual(changed);
    expect(await kept.list('tenant_id')(' tenant_id')).toEqual([changed]);
    expect(await kept.list('tenant_id')('another')).toEqual([]);
  },
);

describe('catalogue', () => {
  test('codes are found however they are typed, and are stored as they were entered', async () => {
    await store.saveProduct(aProduct('p1', { sku: ' leche-1 ', active: false }));
    expect((await store.getProductBySku('shop', 'Leche-1 '))?.sku).toBe(' leche-1 ');
    expect(await store.getProductBySku('other', 'leche-1')).toBeNull();
  });

  test('names sort byte by byte, inactive products come only when asked for', async () => {
    const names = ['leche', 'Zapallo', 'Ñoquis', 'arroz'];
    for (const name of names) await store.saveProduct(aProduct(name, { name, active: name !== 'arroz' }));
    const listed = async (all?: boolean) => (await store.listProducts('shop', all)).map((product) => product.name);
    expect(await listed()).toEqual(['Zapallo', 'leche', 'Ñoquis']);
    expect(await listed(true)).toEqual(['Zapallo', 'arroz', 'leche', 'Ñoquis']);
  });

  test('a barcode finds the product, then the presentation, then the extra codes', async () => {
    const box = { unitCode: 'BX', conversionFactor: 12, salePrice: 20 };
    const unit = { unitCode: 'NIU', conversionFactor: 1, salePrice: 2 };
    const find = async (code: string) => (await store.getProductByGtin('shop', code))?.productId;
    await store.saveProduct(aProduct('extra', { presentations: [{ ...unit, extraGtins: ['1', '2', '3'] }] }));
    await store.saveProduct(aProduct('boxed', { presentations: [unit, { ...box, gtin: '1' }] }));
    expect(await find(' 1 ')).toBe('boxed');
    expect(await find('2')).toBe('extra');

    await store.saveProduct(aProduct('own', { gtin: '1 ' }));
    expect(await find('1')).toBe('own');

    await store.saveProduct(aProduct('boxed', { presentations: [unit, { ...box, gtin: '9' }] }));
    await store.saveProduct(aProduct('own', { gtin: '' }));
    await store.saveProduct(aProduct('extra', { presentations: [{ ...unit, extraGtins: ['3'] }], active: false }));
    expect([await find('1'), await find('2'), await find('3'), await find('9')]).toEqual([
      undefined,
      undefined,
      undefined,
      'boxed',
    ]);
  });
});

describe('stock', () => {
  const balance = { tenantId: 'shop', productId: 'leche', locationId: 'tienda', updatedAt: '2026' };

  test('own and consigned goods are kept apart', async () => {
    await store.saveStockBalance({ ...balance, ownership: 'owned', quantity: 5 });
    await store.saveStockBalance({ ...balance, ownership: 'owned', quantity: 4.5 });
    const consigned = { ...balance, ownership: 'consigned' as const, consignmentAgreementId: 'a1', quantity: 7 };
    await store.saveStockBalance(consigned);
    expect(await store.getStockBalance('shop', 'leche', 'tienda')).toEqual({
      ...balance,
      ownership: 'owned',
      quantity: 4.5,
    });
    expect(await store.getStockBalance('shop', 'leche', 'tienda', 'consigned')).toBeNull();
    expect(await store.getStockBalance('shop', 'leche', 'tienda', 'consigned', 'a1')).toEqual(consigned);
    expect(await store.listStockBalancesByLocation('shop', 'tienda')).toHaveLength(2);
  });

  test('a stored movement never changes', async () => {
    await store.appendStockMovements([aMovement('m1', { quantity: 1 })]);
    await store.appendStockMovements([aMovement('m1', { quantity: 9 }), aMovement('m2')]);
    expect((await store.listStockMovements('shop')).map((movement) => movement.quantity)).toEqual([1, 1]);
    expect(await store.hasStockMovements('shop')).toBe(true);
    expect(await store.hasStockMovements('other')).toBe(false);
  });

  test('a closed layer is no longer among the open ones', async () => {
    await store.saveInventoryLayer(aLayer('l1'));
    await store.saveInventoryLayer(aLayer('l1', { status: 'closed', remainingQuantity: 0 }));
    expect(await store.listInventoryLayersByProduct('shop', 'leche', true)).toEqual([]);
    expect((await store.getInventoryLayerById('l1'))?.status).toBe('closed');
  });
});

test('a sale paid in many sessions is found once in each', async () => {
  const payments = ['s1', 's2', 's3', 's1'].map((sessionId) => ({ methodCode: 'cash', amount: 1, at: '', sessionId }));
  await store.saveSale(aSale('v1', { payments }));
  for (const session of ['s1', 's2', 's3']) expect(await store.findSalesByCashSession('shop', session)).toHaveLength(1);
  expect(await store.findSalesByCashSession('shop', 's4')).toEqual([]);
});

describe('supplier invoices', () => {
  const invoice = (invoiceId: string, fields: Partial<SupplierInvoiceReadModel> = {}): SupplierInvoiceReadModel => ({
    tenantId: 'shop',
    invoiceId,
    supplierId: 'gloria',
    supplierName: 'Gloria',
    documentType: 'factura',
    serie: 'F001',
    correlativo: '12',
    issueDate: '2026-01-05',
    paymentTerms: 'credit',
    currency: 'PEN',
    receiptIds: [],
    totals: { subtotal: 100, taxTotal: 18, total: 118 },
    status: 'posted',
    createdAt: invoiceId,
    createdBy: 'ana',
    terminalId: 'till-1',
    ...fields,
  });

  test('an invoice can’t be entered again until the first one is cancelled', async () => {
    await store.saveSupplierInvoice(invoice('1'));
    await expect(store.saveSupplierInvoice(invoice('2'))).rejects.toThrow('UNIQUE');
    await store.saveSupplierInvoice(invoice('1', { status: 'cancelled' }));
    await store.saveSupplierInvoice(invoice('2'));
  });

  test('an invoice that two terminals entered is kept twice, and both can still be changed', async () => {
    await store.saveSupplierInvoice(invoice('1'));
    await store.saveIncomingSupplierInvoice(invoice('2'));
    await store.saveSupplierInvoice(invoice('1', { supplierName: 'Gloria S.A.' }));
    await store.saveSupplierInvoice(invoice('2', { supplierName: 'Gloria S.A.' }));
    const stored = await store.listSupplierInvoices('shop');
    expect(stored.map(({ serie, supplierName }) => `${serie} ${supplierName}`)).toEqual(
      Array(2).fill('F001 Gloria S.A.'),
    );
    await expect(store.saveSupplierInvoice(invoice('3'))).rejects.toThrow('UNIQUE');
  });
});

describe('events', () => {
  test('only new events are stored, and the caller learns which', async () => {
    await store.append([event('e1')]);
    expect(await store.append([event('e1', { payload: 'other' }), event('e2', { tenantId: 'branch' })])).toEqual([
      'e2',
    ]);
    expect(await store.listByAggregate('sale')).toEqual([event('e1'), event('e2', { tenantId: 'branch' })]);
  });

  test('events are sent once, in the order in which they were queued, even if the clock was set back', async () => {
    await store.enqueue([event('e1'), event('e2'), event('practice', { tenantId: 'shop-practica' })]);
    db.prepare("UPDATE core_sync_outbox SET created_at = '1999' WHERE event_id = 'e2'").run();
    const pending = async (limit = 50, tenant = 'shop') =>
      (await store.listPending(limit, tenant)).map((one) => one.eventId);
    expect(await pending()).toEqual(['e1', 'e2']);
    expect(await pending(1)).toEqual(['e1']);
    expect(await pending(0)).toEqual([]);
    expect(await pending(50, '')).toEqual(['e1', 'e2', 'practice']);

    await store.markSynced(['e1', 'unknown']);
    await store.enqueue([event('e1')]);
    expect(await pending()).toEqual(['e2']);
    expect(await store.countPending('shop')).toBe(1);
  });

  test('the first answer of a command with an operation id stays', async () => {
    const operation = {
      tenantId: 'shop',
      deviceId: 'till-1',
      operationType: 'sale.create',
      operationId: 'o1',
      requestSchemaVersion: '1',
      requestFingerprint: '{}',
      result: { saleId: 'v1' },
      executedAt: '2026',
    };
    await store.saveCompletedOperation(operation);
    await store.saveCompletedOperation({ ...operation, result: null });
    expect(await store.getCompletedOperation('shop', 'till-1', 'sale.create', 'o1')).toEqual(operation);
    expect(await store.getCompletedOperation('shop', 'till-2', 'sale.create', 'o1')).toBeNull();
  });

  test('the pull cursor is kept per tenant and may go back', async () => {
    await store.setCursor('shop', 40);
    await store.setCursor('shop', 7);
    expect([await store.getCursor('shop'), await store.getCursor('other')]).toEqual([7, 0]);
  });
});

test('document numbers go on from the highest seen', async () => {
  const next = () => store.nextDocumentNumber('shop', 'sale', '01');
  expect([await next(), await next()]).toEqual([1, 2]);
  await store.observeDocumentNumber('shop', 'sale', '01', 41);
  expect(await next()).toBe(42);
  await store.observeDocumentNumber('shop', 'sale', '01', 3);
  expect(await next()).toBe(43);
  expect(await store.nextDocumentNumber('shop', 'sale', '02')).toBe(1);
});

describe('configuration', () => {
  const config = buildDefaultTenantConfig('shop');

  test('comes back as saved, with the defaults of what was left out', async () => {
    const { blindCashClose, salePricesIncludeIgv, ...rest } = config;
    await store.saveTenantConfig({ ...rest, navAccess: { caja: 'admin' }, invoiceMatchThreeWay: true });
    expect(await store.getByTenantId('shop')).toEqual({
      ...config,
      navAccess: { caja: 'admin' },
      invoiceMatchThreeWay: true,
      saleSearchMode: 'rapido',
      saleDeliveryMode: 'instant',
      operationMode: 'full',
    });
    expect(await store.getByTenantId('other')).toBeNull();
  });

  test('an older version never replaces a newer one', async () => {
    const save = (layawayDays: number, version: string) =>
      store.saveTenantConfig({ ...config, layawayDays }, `2026-01-01T00:00:00.${version}Z`);
    const stored = async () => (await store.getByTenantId('shop'))?.layawayDays;
    await save(10, '005');
    await save(11, '004');
    expect(await stored()).toBe(10);
    await save(12, '005');
    expect(await stored()).toBe(12);
    expect(await store.getVersion('shop')).toBe('2026-01-01T00:00:00.005Z');
  });
});
