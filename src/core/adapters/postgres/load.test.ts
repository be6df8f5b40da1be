import { beforeEach, expect, it } from 'vitest';
import { GENESIS_TIME } from '../../domain/events';
import { partitionsForWorker } from '../../domain/projection-partitions';
import { lendSchema, server, serverStore } from '../../testing/postgres-shop';
import { cart, cash, openTestTill, sell, stockProduct, units } from '../../testing/selling';
import { createTestShop, type TestShop } from '../../testing/shop';
import { brokenPromises } from '../../testing/stock-promise';
import type { DomainEvent } from '../../types/events';
import { runProjectionCycle } from '../../use-cases/projection-cycle';
import { addPaymentToSale } from '../../use-cases/sales/add-payment';
import { createSale } from '../../use-cases/sales/sales';
import { voidSale } from '../../use-cases/sales/void-sale';
import type { ConnectionPool } from './connections';

let pool: ConnectionPool;
let shop: TestShop;

beforeEach(async () => {
  pool = await lendSchema();
  shop = await createTestShop({ store: async () => serverStore(pool) });
  await openTestTill(shop);
  await stockProduct(shop, 'arroz', 100);
  await stockProduct(shop, 'queso', 100);
});

/** Another program that works with the same company's records. */
const elsewhere = (): TestShop => ({ ...shop, ...serverStore(pool).core });

const soldOf = async (productId: string) =>
  100 - ((await shop.readModelStore.getStockBalance('shop', productId, 'tienda'))?.quantity ?? 0);

it('tills that sell the same goods in opposite order never block each other for ever', async () => {
  const there = elsewhere();
  const sales = Array.from({ length: 10 }, (_, turn) => [
    sell(shop, [units('arroz', 1), units('queso', 2)], { operationId: `here-${turn}` }),
    sell(there, [units('queso', 1), units('arroz', 2)], { operationId: `there-${turn}` }),
  ]);
  const done = await Promise.all(sales.flat());
  expect([await soldOf('arroz'), await soldOf('queso')]).toEqual([30, 30]);
  expect(new Set(done.map(({ saleId }) => saleId)).size).toBe(20);
  const numbers = (await shop.readModelStore.listSales('shop')).map(({ documentNumber }) => documentNumber);
  expect(numbers.sort()).toEqual(Array.from({ length: 20 }, (_, n) => `V-01-${String(n + 1).padStart(6, '0')}`));
  expect(await brokenPromises(shop)).toEqual([]);
});

it('a sale voided while it is paid ends paid and voided, or voided and unpaid, with its goods back', async () => {
  const there = elsewhere();
  for (let turn = 0; turn < 5; turn++) {
    const { saleId, totals } = await createSale(shop, cart(shop, [units('arroz', 3)]));
    await Promise.allSettled([
      addPaymentToSale(shop, cash(shop, saleId, totals.total)),
      voidSale(there, { ...there.as('supervisor'), saleId, reason: 'Se arrepintió' }),
    ]);
    const sale = await shop.readModelStore.getSaleById(saleId);
    expect(await soldOf('arroz')).toBe(sale?.status === 'paid' ? 3 : 0);
    if (sale?.status === 'paid') {
      await voidSale(shop, { ...shop.as('supervisor'), saleId, reason: 'Se arrepintió' });
    }
  }
  expect(await soldOf('arroz')).toBe(0);
  expect(await brokenPromises(shop)).toEqual([]);
});

it('a company that is busy keeps no other one waiting', async () => {
  const other = await createTestShop({ tenantId: 'other' });
  await openTestTill(other);
  await stockProduct(other, 'pan', 10, { tenantId: 'other' });
  await shop.transactionManager.runInTransaction(async () => {
    await shop.syncQueue.dequeue(1);
    await sell(other, [units('pan', 1)]);
    expect((await runProjectionCycle(other, { batchSize: 100 })).processed).toBeGreaterThan(0);
  });
});

it('if a connection breaks in the middle of a sale, only that sale is lost', async () => {
  const before = await shop.rowsOf('core_stock_movements');
  const store = shop.readModelStore;
  const failing: TestShop = {
    ...shop,
    readModelStore: {
      ...store,
      async saveSale(sale) {
        await store.saveSale(sale);
        const executor = shop.adapters as unknown as { executionContext: { currentExecutor(): ConnectionPool } };
        const { rows } = await executor.executionContext.currentExecutor().query('SELECT pg_backend_pid() AS id');
        await server.query('SELECT pg_terminate_backend($1)', [(rows[0] as { id: number }).id]);
      },
    },
  };
  await expect(sell(failing, [units('arroz', 1)])).rejects.toThrow(/terminat|connection/i);
  expect(await shop.rowsOf('core_stock_movements')).toEqual(before);
  expect(await store.listSales('shop')).toEqual([]);
  await sell(shop, [units('arroz', 1)]);
  expect(await soldOf('arroz')).toBe(1);
});

const category = (number: number, fields: object = {}): DomainEvent => ({
  tenantId: 'shop',
  eventId: `event-${number}`,
  idempotencyKey: `event-${number}`,
  aggregateId: `category-${number}`,
  aggregateType: 'category',
  schemaVersion: '1',
  type: 'CategoryCreated',
  payload: { categoryId: `category-${number}`, code: `C${number}`, name: `Categoría ${number}`, ...fields },
  deviceTs: GENESIS_TIME,
  actorId: 'admin',
  terminalId: 'till-1',
});

it('an event that can’t be stored doesn’t stop the events after it', async () => {
  const random = Array.from({ length: 20_000 }, (_, n) => String.fromCharCode(0x4e00 + ((n * n * 7919) % 20_000))).join(
    '',
  );
  await shop.syncQueue.enqueue([
    category(1, { name: 'nulo \0 y medio \ud800' }),
    category(2, { code: random }),
    category(3, { name: { no: 'text' } }),
    category(4),
  ]);
  const result = await runProjectionCycle(shop, { batchSize: 10_000 });
  expect(result.processed).toBeGreaterThanOrEqual(4);
  const names = (await shop.readModelStore.listCategories('shop')).map(({ name }) => name);
  expect(names).toEqual(['Categoría 4', 'nulo \ufffd y medio \ufffd']);
});

it('four workers take each event once, also when one of them fails with its batch', async () => {
  const waiting = Array.from({ length: 60 }, (_, n) => category(n));
  await pool.query('UPDATE core_sync_outbox SET dequeued_at = NOW()');
  await shop.syncQueue.enqueue(waiting);
  let applied = 0;
  const work = async (worker: number) => {
    const core = elsewhere();
    const partitions = partitionsForWorker(worker, 4);
    const broken = { ...core.readModelStore, saveCategory: () => Promise.reject(new Error('disk full')) };
    if (worker === 1) {
      const failing = runProjectionCycle({ ...core, readModelStore: broken }, { batchSize: 5, partitions });
      await expect(failing).rejects.toThrow('disk full');
    }
    for (let taken = 1; taken > 0; ) {
      const cycle = await runProjectionCycle(core, { batchSize: 5, partitions });
      taken = cycle.processed;
      applied += cycle.applied;
    }
  };
  await Promise.all([0, 1, 2, 3].map(work));
  expect(applied).toBe(60);
  expect(await shop.readModelStore.listCategories('shop')).toHaveLength(60);
});
