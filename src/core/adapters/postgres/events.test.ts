import { beforeEach, expect, it } from 'vitest';
import { partitionKeyFor } from '../../domain/projection-partitions';
import { lendSchema } from '../../testing/postgres-shop';
import { aMovement } from '../../testing/records';
import type { DomainEvent } from '../../types/events';
import { createPostgresCoreAdapters, type PostgresCoreAdapters } from './adapters';
import type { ConnectionPool } from './connections';

let pool: ConnectionPool;
let adapters: PostgresCoreAdapters;
beforeEach(async () => {
  pool = await lendSchema();
  adapters = createPostgresCoreAdapters(pool);
});

const event = (eventId: string, aggregateId = 'a', payload: unknown = { n: 1 }): DomainEvent => ({
  tenantId: 'shop',
  eventId,
  idempotencyKey: eventId,
  aggregateId,
  aggregateType: 'sale',
  schemaVersion: '1',
  type: 'SaleCreated',
  payload,
  deviceTs: '2026-01-05T10:00:00.000Z',
  actorId: 'ana',
  terminalId: 'till-1',
});
const idsOf = (events: DomainEvent[]) => events.map(({ eventId }) => eventId);

it('stores and queues each event once, in the order of the list', async () => {
  const { eventStore, syncQueue, syncPullStore } = adapters;
  const events = Array.from({ length: 1001 }, (_, n) => event(`e${String((n * 7919) % 1001).padStart(4, '0')}`));
  const known = events.slice(500, 510);
  expect(await eventStore.append(known)).toEqual(idsOf(known));
  expect(await eventStore.append([...events, ...known])).toEqual(idsOf(events.filter((one) => !known.includes(one))));
  expect(await eventStore.listByAggregate('a')).toEqual([...events].sort((a, b) => (a.eventId < b.eventId ? -1 : 1)));

  expect(await syncPullStore.getWatermark('shop')).toBe(0);
  await syncQueue.enqueue(events);
  await syncQueue.enqueue(known);
  const pulled = await syncPullStore.listSince('shop', 0, 2000);
  expect(pulled.map((row) => row.event)).toEqual(events);
  const last = pulled.at(-1)?.outboxId ?? 0;
  expect(await syncPullStore.getWatermark('shop')).toBe(last);
  expect(await syncPullStore.listSince('shop', last - 2, 5)).toHaveLength(2);
  expect(await syncPullStore.listSince('other', 0, 5)).toEqual([]);
});

it('puts events into the same partitions as the core, whatever characters their ids have', async () => {
  const ids = ['', 'a', 'sale-1', 'ñandú', '漢字', '😀-😀', 'x'.repeat(3000)];
  await adapters.syncQueue.enqueue(ids.map((id, n) => event(`${n}`, id)));
  const { rows } = await pool.query('SELECT partition_key FROM core_sync_outbox ORDER BY outbox_id');
  expect(rows).toEqual(ids.map((id) => ({ partition_key: partitionKeyFor(id) })));
});

it('gives each event to one worker, again after a failure, and terminals can still read it', async () => {
  const { syncQueue, syncPullStore, transactionManager } = adapters;
  // The partition of the empty text is 5, that of "a" 6.
  await syncQueue.enqueue([event('1', ''), event('2', 'a'), event('3', ''), event('4', '')]);
  const failing = transactionManager.runInTransaction(async () => {
    await syncQueue.dequeue(10);
    throw new Error('full');
  });
  await expect(failing).rejects.toThrow('full');
  expect(await syncQueue.dequeue(0)).toEqual([]);
  expect(await syncQueue.dequeue(5, [])).toEqual([]);
  expect(idsOf(await syncQueue.dequeue(2, [5]))).toEqual(['1', '3']);
  expect(idsOf(await syncQueue.dequeue(10))).toEqual(['2', '4']);
  expect(await syncQueue.requeueRecentlyDequeued(Number.NaN)).toBe(0);
  expect(await syncQueue.requeueRecentlyDequeued(60_000, [6])).toBe(1);
  expect(await syncQueue.requeueRecentlyDequeued(60_000)).toBe(3);
  expect(idsOf(await syncQueue.dequeue(10))).toEqual(['1', '2', '3', '4']);
  expect(await syncPullStore.listSince('shop', 0, 10)).toHaveLength(4);
});

it('a terminal that asks for new events misses none, however many programs write at the same time', async () => {
  const { syncPullStore } = adapters;
  const write = async (writer: number) => {
    const { syncQueue, transactionManager } = createPostgresCoreAdapters(pool);
    for (let n = 0; n < 10; n++) {
      await transactionManager.runInTransaction(async () => {
        await syncQueue.enqueue([event(`${writer}-${n}`)]);
        await new Promise((resolve) => setTimeout(resolve, (writer * 7 + n) % 5));
      });
    }
  };
  let writing = true;
  const writers = Promise.all([1, 2, 3, 4, 5].map(write)).finally(() => {
    writing = false;
  });
  const heard: string[] = [];
  for (let cursor = 0, more = true; more; ) {
    more = writing;
    for (const row of await syncPullStore.listSince('shop', cursor, 3)) {
      heard.push(row.event.eventId);
      cursor = row.outboxId;
      more = true;
    }
  }
  await writers;
  expect(heard.length).toBe(50);
});

it('distinguishes new events, repeated ones and conflicting ones', async () => {
  const seen = { tenantId: 'shop', idempotencyKey: 'k', eventId: '1', fingerprint: 'x' };
  const answers = [seen, seen, { ...seen, fingerprint: 'y' }, { ...seen, tenantId: 'other' }];
  const told: string[] = [];
  for (const claim of answers) told.push(await adapters.eventIdempotencyStore.classify(claim));
  expect(told).toEqual(['new', 'duplicate', 'conflict', 'new']);
});

it('adds up the goods on hand from their movements, and reports an oversale once', async () => {
  const { oversoldStore, readModelStore } = adapters;
  await readModelStore.appendStockMovements([
    aMovement('1', { quantity: 10 }),
    aMovement('2', { quantity: 3, type: 'out' }),
    aMovement('3', { quantity: 0.5 }),
    aMovement('4', { quantity: 9, ownership: 'consigned', consignmentAgreementId: 'x' }),
  ]);
  expect(await oversoldStore.getOnHand('shop', 'leche', 'tienda', 'owned')).toBe(7.5);
  expect(await oversoldStore.getOnHand('shop', 'leche', 'tienda', 'consigned', 'x')).toBe(9);
  expect(await oversoldStore.getOnHand('shop', 'leche', 'tienda', 'consigned')).toBe(0);
  const alert = {
    tenantId: 'shop',
    productId: 'leche',
    locationId: 'tienda',
    ownership: 'owned',
    balanceAfter: -1,
    triggeredByEventId: 'e',
  };
  expect(await oversoldStore.recordOversoldAlert(alert)).toEqual({ firstSeenAt: expect.stringMatching(/Z$/) });
  expect(await oversoldStore.recordOversoldAlert({ ...alert, balanceAfter: -2 })).toBeNull();
});
