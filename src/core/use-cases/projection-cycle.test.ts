import { expect, it } from 'vitest';
import { InMemorySyncQueue } from '../adapters/in-memory/sync-queue';
import { partitionKeyFor, partitionsForWorker } from '../domain/projection-partitions';
import { createTestShop } from '../testing/shop';
import { reconcileRecentlyDequeued, runProjectionCycle } from './projection-cycle';

const category = (number: number, terminalId = 'till-1') => ({
  tenantId: 'shop',
  eventId: `event-${number}`,
  idempotencyKey: `event-${number}`,
  aggregateId: `category-${number}`,
  aggregateType: 'category',
  schemaVersion: '1',
  type: 'CategoryCreated',
  payload: { categoryId: `category-${number}`, code: `C${number}`, name: `Categoría ${number}` },
  deviceTs: '2026-01-05T10:00:00.000Z',
  actorId: 'admin',
  terminalId,
});

async function server() {
  return { ...(await createTestShop()), syncQueue: new InMemorySyncQueue() };
}

it('gives each record to one worker', () => {
  expect(['', 'a', 'abc', 'sale-1'].map(partitionKeyFor)).toEqual([5, 6, 11, 8]);
  const long = partitionKeyFor('ñandú-'.repeat(500));
  expect(long >= 0 && long < 64).toBe(true);
  expect(partitionsForWorker(0, 1)).toBeUndefined();
  const shares = [0, 1, 2].map((worker) => partitionsForWorker(worker, 3) ?? []);
  expect(shares.flat().sort((a, b) => a - b)).toEqual(Array.from({ length: 64 }, (_, partition) => partition));
});

it('applies the events of the terminals, and those of the web point of sale only if asked to', async () => {
  const core = await server();
  await core.syncQueue.enqueue([category(1), category(2, 'web'), { ...category(3), type: 'CategoryPainted' }]);
  expect(await runProjectionCycle(core, { batchSize: 10 })).toEqual({ processed: 3, applied: 1, skipped: 2 });
  await core.syncQueue.enqueue([category(2, 'web')]);
  const partitions = [partitionKeyFor('category-2')];
  expect(await runProjectionCycle(core, { batchSize: 10, partitions, reproject: true })).toMatchObject({ applied: 1 });
  expect(await core.readModelStore.listCategories('shop')).toHaveLength(2);
});

it('puts back events that a worker may not have finished, if the queue can do that', async () => {
  const core = await server();
  await core.syncQueue.enqueue([category(1)]);
  await runProjectionCycle(core, { batchSize: 1 });
  expect(await reconcileRecentlyDequeued(core, { withinMs: 60_000 })).toBe(1);
  expect(core.syncQueue.peekAll()).toHaveLength(1);
  expect(await reconcileRecentlyDequeued(await createTestShop(), { withinMs: 60_000 })).toBe(0);
});
