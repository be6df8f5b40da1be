import DatabaseFile from 'better-sqlite3';
import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { ventaCumple } from '../../domain/sale-model';
import { aLayer, aMovement, aSale, aSaleLine } from '../../testing/records';
import type { SaleFilter } from '../../types/read-model-store';
import type { SaleReadModel } from '../../types/sales';
import { createSqliteCoreStore, type SqliteCoreStore } from './store';

/** Reads on the way of a sale, of an entry of goods or of a screen that reloads all day. */
const HOT_READS: Record<string, (store: SqliteCoreStore) => Promise<unknown>> = {
  'sales that keep goods': (store) => store.findSales('shop', { tipo: 'apartan' }),
  'sales of a customer': (store) => store.findSales('shop', { tipo: 'cliente', customerId: 'c' }),
  'sales without stock': (store) => store.findSales('shop', { tipo: 'provisional', locationId: 'l' }),
  'sales awaiting goods': (store) => store.listSalesAwaitingStock('shop', 'p', 'l'),
  'sales of a cash session': (store) => store.findSalesByCashSession('shop', 's'),
  'open sales': (store) => store.listOpenSales('shop'),
  'latest sales': (store) => store.listLatestSales('shop', 100),
  'latest paid sales': (store) => store.listLatestSales('shop', 100, 'paid'),
  'sales of a period': (store) => store.listSalesBetween('shop', '2026', '2027'),
  'sales with a customer': (store) => store.listSalesWithCustomer('shop'),
  'sales under a promotion': (store) => store.listSalesWithPromotion('shop', '2026'),
  'returns of a sale': (store) => store.listSaleReturnsByOriginalSale('shop', 's'),
  'returns applied to a sale': (store) => store.listSaleReturnsAppliedToSale('shop', 's'),
  'returns of a period': (store) => store.listSaleReturnsBetween('shop', '2026'),
  'open session': (store) => store.findOpenCashSessionByTerminal('shop', 't'),
  'container deposits': (store) => store.listCashMovementsByConcept('shop', 'envases'),
  'collections of a session': (store) => store.listCustomerPaymentsByCashSession('shop', 's'),
  'collections of a customer': (store) => store.listCustomerPayments('shop', 'c'),
  'supplier payments of a session': (store) => store.listSupplierPaymentsByCashSession('shop', 's'),
  'supplier payments': (store) => store.listSupplierPayments('shop', 's'),
  'a scan': (store) => store.getProductByGtin('shop', '775'),
  'a product code': (store) => store.getProductBySku('shop', 'A'),
  'movements of a product': (store) => store.listStockMovementsByProduct('shop', 'p'),
  'movements of a document': (store) => store.listStockMovementsBySource('shop', 's'),
  'movements between sites': (store) => store.listTransferMovements('shop'),
  'movements with serials': (store) => store.listSerialMovements('shop'),
  'movements of a period': (store) => store.listStockMovementsBetween('shop', '2026'),
  'any movement': (store) => store.hasStockMovements('shop'),
  'a balance': (store) => store.getStockBalance('shop', 'p', 'l'),
  'balances of a location': (store) => store.listStockBalancesByLocation('shop', 'l'),
  'layers to sell from': (store) =>
    store.listInventoryLayersByProductLocation('shop', 'p', 'l', 'owned', undefined, true),
  'layers of a receipt': (store) => store.listInventoryLayersBySource('shop', 's'),
  'open layers': (store) => store.listOpenInventoryLayers('shop'),
  'open layers with serials': (store) => store.listOpenInventoryLayersWithSerials('shop'),
  'open counts': (store) => store.listAdjustmentsByStatus('shop', ['draft', 'in_review']),
  'sheets of a take': (store) => store.listAdjustmentsByTake('shop', 't'),
  'transfers on the road': (store) => store.listTransfersByStatus('shop', ['shipped']),
  'receipts of an order': (store) => store.listPurchasesByOrder('shop', 'o'),
  'receipts of a supplier': (store) => store.listPurchasesBySupplier('shop', 's'),
  'invoices of a supplier': (store) => store.listSupplierInvoicesBySupplier('shop', 's'),
  'events to send': (store) => store.listPending(50, 'shop'),
  'how many to send': (store) => store.countPending('shop'),
  attendance: (store) => store.listAttendanceEvents('shop'),
  'the latest configuration': (store) => store.latestEvent('shop', 'shop', 'TenantConfigUpdated'),
};

test.each(Object.entries(HOT_READS))('%s: no read of a whole table', async (_name, read) => {
  const db = new DatabaseFile(':memory:');
  const store = createSqliteCoreStore(db);
  const prepare = vi.spyOn(db, 'prepare');
  await read(store);
  // What has no arguments fills a memory at its first use, once.
  const statements = prepare.mock.calls.map(([sql]) => sql).filter((sql) => sql.includes('?'));
  prepare.mockRestore();

  const partial = db
    .prepare<[], string>("SELECT name FROM sqlite_master WHERE type = 'index' AND sql LIKE '% WHERE %'")
    .pluck()
    .all();
  for (const sql of statements) {
    const steps = db
      .prepare<(string | number)[], { detail: string }>(`EXPLAIN QUERY PLAN ${sql}`)
      .all(...Array(sql.split('?').length - 1).fill(1))
      .map((step) => step.detail);
    const sorted = steps.some((step) => step.includes('TEMP B-TREE'));
    for (const step of steps) {
      // One company fills the file: an index by company alone reads it whole, unless it holds only some of the rows
      // or the read stops early.
      const [, index] = /INDEX (\S+) \(tenant_id=\?\)$/.exec(step) ?? [];
      const whole = step.startsWith('SCAN') || (index && !partial.includes(index) && !(/LIMIT/.test(sql) && !sorted));
      expect(whole ? `${step}: ${sql}` : '').toBe('');
    }
  }
});

const instant = fc.integer({ min: 0, max: 30 }).map((minute) => new Date(minute * 60_000).toISOString());
const optional = <Value>(value: fc.Arbitrary<Value>) => fc.option(value, { nil: undefined });

const saleFields = fc.record({
  createdAt: instant,
  status: fc.constantFrom<SaleReadModel['status']>('open', 'paid', 'voided'),
  locationId: fc.constantFrom('tienda', 'almacen'),
  customerId: optional(fc.constantFrom('ana', 'luis')),
  deliveryStatus: optional(fc.constantFrom<SaleReadModel['deliveryStatus']>('pending', 'partial', 'delivered')),
  advances: optional(
    fc.array(fc.constant({ advanceId: 'a', documentNumber: '1', amount: 1, at: '', by: '' }), { maxLength: 1 }),
  ),
  payments: fc.array(
    optional(fc.constantFrom('s1', 's2')).map((sessionId) => ({ methodCode: 'cash', amount: 1, at: '', sessionId })),
    { maxLength: 4 },
  ),
  items: fc.array(
    fc
      .record({
        productId: fc.constantFrom('leche', 'pan'),
        provisionalQuantity: optional(fc.integer({ min: 0, max: 2 })),
        provisionalReconciledQuantity: optional(fc.integer({ min: 0, max: 2 })),
      })
      .map(({ productId, ...line }) => aSaleLine(productId, line)),
    { minLength: 1, maxLength: 2 },
  ),
});

const ids = (sales: SaleReadModel[]) => sales.map((sale) => sale.saleId).sort();

test('quick reads of sales find what a search through all of them finds', async () => {
  await fc.assert(
    fc.asyncProperty(fc.array(saleFields, { maxLength: 12 }), async (drawn) => {
      const store = createSqliteCoreStore(new DatabaseFile(':memory:'));
      await store.listSalesAwaitingStock('shop', 'leche', 'tienda');
      // Each sale is saved twice, as a payment after its creation does.
      for (const [n, fields] of drawn.entries()) {
        await store.saveSale(aSale(`${n}`, { ...fields, status: 'open' }));
        await store.saveSale(aSale(`${n}`, fields));
      }
      const all = await store.listSales('shop');
      const filters: SaleFilter[] = [
        { tipo: 'apartan' },
        { tipo: 'cliente', customerId: 'ana' },
        { tipo: 'provisional', locationId: 'tienda' },
      ];
      for (const filter of filters) {
        const found = await store.findSales('shop', filter);
        expect(ids(found)).toEqual(ids(all.filter((sale) => ventaCumple(sale, filter))));
        expect(found.map((sale) => sale.createdAt)).toEqual(found.map((sale) => sale.createdAt).sort());
      }
      expect(ids(await store.findSalesByCashSession('shop', 's1'))).toEqual(
        ids(all.filter((sale) => sale.payments.some((payment) => payment.sessionId === 's1'))),
      );
      expect(ids(await store.listSalesAwaitingStock('shop', 'leche', 'tienda'))).toEqual(
        ids(
          all.filter(
            (sale) =>
              ventaCumple(sale, { tipo: 'provisional', locationId: 'tienda' }) &&
              sale.items.some(
                (line) =>
                  line.productId === 'leche' &&
                  (line.provisionalQuantity ?? 0) > (line.provisionalReconciledQuantity ?? 0),
              ),
          ),
        ),
      );
    }),
    { numRuns: 40 },
  );
});

test('quick reads of stock give the rows of the whole list in its order', async () => {
  const store = createSqliteCoreStore(new DatabaseFile(':memory:'));
  const days = ['2026-01-03', '2026-01-01', '2026-01-02', '2026-01-04'];
  await store.appendStockMovements(
    days.map((createdAt, n) =>
      aMovement(`m${n}`, {
        createdAt,
        productId: n % 2 ? 'pan' : 'leche',
        sourceId: n < 2 ? 'sale-1' : 'sale-2',
        sourceType: n === 2 ? 'transfer_in' : 'sale',
        serialNumbers: n === 3 ? ['A1'] : undefined,
      }),
    ),
  );
  const movements = async (found: Promise<{ movementId: string }[]>) => (await found).map((one) => one.movementId);
  expect(await movements(store.listStockMovements('shop'))).toEqual(['m3', 'm0', 'm2', 'm1']);
  expect(await movements(store.listStockMovementsByProduct('shop', 'leche'))).toEqual(['m0', 'm2']);
  expect(await movements(store.listStockMovementsByProduct('shop', 'leche', 1))).toEqual(['m0']);
  expect(await movements(store.listStockMovementsBySource('shop', 'sale-2'))).toEqual(['m3', 'm2']);
  expect(await movements(store.listTransferMovements('shop'))).toEqual(['m2']);
  expect(await movements(store.listSerialMovements('shop'))).toEqual(['m3']);
  expect(await movements(store.listStockMovementsBetween('shop', '2026-01-02', '2026-01-04'))).toEqual(['m0', 'm2']);
  expect(await movements(store.listStockMovementsSince('shop', 'tienda', '2026-01-03'))).toEqual(['m0', 'm3']);

  for (const [n, effectiveAt] of days.entries()) {
    await store.saveInventoryLayer(
      aLayer(`l${n}`, {
        effectiveAt,
        status: n === 1 ? 'closed' : 'open',
        serialNumbers: n === 2 ? ['A1'] : undefined,
        sourceLineId: `${n}`,
        ...(n === 3 && { ownership: 'consigned', consignmentAgreementId: 'acuerdo' }),
      }),
    );
  }
  const layers = async (found: Promise<{ layerId: string }[]>) => (await found).map((one) => one.layerId);
  const here = ['shop', 'leche', 'tienda'] as const;
  expect(await layers(store.listInventoryLayers('shop'))).toEqual(['l1', 'l2', 'l0', 'l3']);
  expect(await layers(store.listInventoryLayersByProductLocation(...here))).toEqual(['l1', 'l2', 'l0', 'l3']);
  expect(await layers(store.listInventoryLayersByProductLocation(...here, null, '', true))).toEqual(['l2', 'l0']);
  expect(await layers(store.listInventoryLayersByProductLocation(...here, 'consigned', 'acuerdo'))).toEqual(['l3']);
  expect(await layers(store.listInventoryLayersBySource('shop', 'receipt', '2'))).toEqual(['l2']);
  expect(await layers(store.listOpenInventoryLayers('shop'))).toEqual(['l2', 'l0', 'l3']);
  expect(await layers(store.listOpenInventoryLayersWithSerials('shop'))).toEqual(['l2']);
});
