import { expect, test } from 'vitest';
import { buildDefaultTenantConfig } from '../../domain/settings/tenant-config';
import { aMovement, aProduct } from '../../testing/records';
import type { CoreContext } from '../../types/context';
import type { DomainEvent } from '../../types/events';
import { openCashSession } from '../../use-cases/cash/cash-sessions';
import { createProduct } from '../../use-cases/catalogue/products';
import { addPaymentToSale } from '../../use-cases/sales/add-payment';
import { createSale } from '../../use-cases/sales/sales';
import { createLocation } from '../../use-cases/stock/locations';
import { recordStockEntry } from '../../use-cases/stock/stock-entries';
import { SystemClock } from '../clock';
import { SimpleIdGenerator } from '../id-generator';
import { DefaultUnitPolicyResolver } from '../unit-policy-resolver';
import {
  InMemoryOperationIdempotencyStore,
  InMemoryRevaluationAuditStore,
  InMemoryTenantConfigStore,
} from './bookkeeping';
import { InMemoryEventIdempotencyStore, InMemoryEventStore } from './event-store';
import { InMemoryOversoldStore } from './oversold-store';
import { createInMemoryReadModelStore } from './read-model-store';
import { InMemorySyncQueue } from './sync-queue';
import { InMemoryConcurrencyLockManager, InMemoryTransactionManager } from './transaction-manager';

const event = (eventId: string, aggregateId: string): DomainEvent => ({
  tenantId: 'shop',
  eventId,
  idempotencyKey: eventId,
  aggregateId,
  aggregateType: 'sale',
  schemaVersion: '1',
  type: 'SaleCreated',
  payload: null,
  deviceTs: '2026-01-01T00:00:00.000Z',
  actorId: 'ana',
  terminalId: 'till-1',
});

test('a worker takes the events of its partitions, and events that are put back come first in the queue', async () => {
  const queue = new InMemorySyncQueue();
  // The partition of the empty text is 5, that of "a" 6.
  await queue.enqueue([event('1', ''), event('2', 'a'), event('3', ''), event('4', '')]);
  const ids = (events: DomainEvent[]) => events.map(({ eventId }) => eventId).join('');
  expect(ids(await queue.dequeue(0))).toBe('');
  expect(ids(await queue.dequeue(2, [5]))).toBe('13');
  expect(ids(queue.peekAll())).toBe('24');
  expect(await queue.requeueRecentlyDequeued(0)).toBe(0);
  expect(await queue.requeueRecentlyDequeued(60_000, [6])).toBe(0);
  expect(await queue.requeueRecentlyDequeued(60_000)).toBe(2);
  expect(ids(await queue.dequeue(10))).toBe('1324');
});

test('an event is stored once, and its key can’t have two contents', async () => {
  const events = new InMemoryEventStore();
  expect(await events.append([event('1', 'a'), event('1', 'a'), event('2', 'b')])).toEqual(['1', '2']);
  expect(await events.listByAggregate('b')).toEqual([event('2', 'b')]);

  const keys = new InMemoryEventIdempotencyStore();
  const seen = { tenantId: 'shop', idempotencyKey: 'k', eventId: '1', fingerprint: 'x' };
  expect([
    await keys.classify(seen),
    await keys.classify(seen),
    await keys.classify({ ...seen, fingerprint: 'y' }),
    await keys.classify({ ...seen, tenantId: 'other' }),
  ]).toEqual(['new', 'duplicate', 'conflict', 'new']);
});

test('an older configuration is ignored', async () => {
  const store = new InMemoryTenantConfigStore();
  const config = buildDefaultTenantConfig('shop');
  await store.saveTenantConfig({ ...config, layawayDays: 1 }, '2026-01-02');
  await store.saveTenantConfig({ ...config, layawayDays: 2 }, '2026-01-01');
  expect((await store.getByTenantId('shop'))?.layawayDays).toBe(1);
  await store.saveTenantConfig({ ...config, layawayDays: 3 });
  await store.saveTenantConfig({ ...config, layawayDays: 4 });
  expect((await store.getByTenantId('shop'))?.layawayDays).toBe(4);
});

test('goods on hand are summed from the movements, and an oversale is reported once', async () => {
  const records = createInMemoryReadModelStore();
  await records.appendStockMovements([
    aMovement('1', { quantity: 10.1 }),
    aMovement('2', { type: 'out', quantity: 0.2 }),
    aMovement('3', { ownership: 'consigned', consignmentAgreementId: 'a' }),
  ]);
  const oversold = new InMemoryOversoldStore(records);
  expect(await oversold.getOnHand('shop', 'leche', 'tienda', 'owned')).toBe(9.9);
  const alert = {
    tenantId: 'shop',
    productId: 'leche',
    locationId: 'tienda',
    ownership: 'owned',
    balanceAfter: -1,
    triggeredByEventId: 'e1',
  };
  expect(await oversold.recordOversoldAlert(alert)).toHaveProperty('firstSeenAt');
  expect(await oversold.recordOversoldAlert(alert)).toBeNull();
  expect(oversold.listAlerts()).toEqual(['e1']);
});

test('names are sorted as people sort them, and reads return the same objects that were saved', async () => {
  const records = createInMemoryReadModelStore();
  const products = ['Zapallo', 'ápice', 'arroz', 'Nuez'].map((name) => aProduct(name, { name }));
  for (const product of products) await records.saveProduct(product);
  expect((await records.listProducts('shop')).map(({ name }) => name)).toEqual(['ápice', 'arroz', 'Nuez', 'Zapallo']);
  expect(await records.getProductById('Nuez')).toBe(products[3]);
});

test('a shop can open, stock up and sell without a file', async () => {
  const eventStore = new InMemoryEventStore();
  const core: CoreContext = {
    eventStore,
    readModelStore: createInMemoryReadModelStore(),
    syncQueue: new InMemorySyncQueue(),
    tenantConfigStore: new InMemoryTenantConfigStore([buildDefaultTenantConfig('shop')]),
    unitPolicyResolver: new DefaultUnitPolicyResolver(),
    transactionManager: new InMemoryTransactionManager(),
    lockManager: new InMemoryConcurrencyLockManager(),
    operationIdempotencyStore: new InMemoryOperationIdempotencyStore(),
    revaluationAuditStore: new InMemoryRevaluationAuditStore(),
    clock: new SystemClock(),
    idGenerator: new SimpleIdGenerator(),
  };
  const by = { actor: { tenantId: 'shop', userId: 'ana', role: 'admin' }, terminalId: 'till-1' } as const;
  const till = { ...by, terminalSeries: '01' };
  const { locationId } = await createLocation(core, { ...by, code: 'T1', name: 'Tienda', type: 'store' });
  const { productId, sku, name } = await createProduct(core, {
    ...by,
    name: 'Leche',
    baseUnitCode: 'unit',
    taxAffectation: 'gravado',
    salePrice: 4.5,
  });
  await recordStockEntry(core, { ...by, productId, locationId, quantity: 10, unitCost: 3 });
  await openCashSession(core, { ...by, openingAmount: 50 });
  const line = { productId, sku, name, quantity: 4, unitPrice: 4.5, taxRate: 0.18, unitCode: 'unit' };
  const { saleId, totals } = await createSale(core, { ...till, locationId, items: [line] });

  const charge = { ...till, saleId, payment: { methodCode: 'cash', amount: totals.total }, operationId: 'op' };
  const paid = await addPaymentToSale(core, charge);
  expect(paid).toMatchObject({ status: 'paid', documentNumber: 'V-01-000001', totals: { total: 18 } });
  expect(await addPaymentToSale(core, charge)).toEqual(paid);
  expect(await core.readModelStore.getStockBalance('shop', productId, locationId)).toMatchObject({ quantity: 6 });
  expect(eventStore.getAll().map(({ type }) => type)).toEqual(
    expect.arrayContaining(['ProductCreated', 'SaleCreated']),
  );
});
