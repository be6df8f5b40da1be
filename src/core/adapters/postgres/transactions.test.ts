import { expect, it } from 'vitest';
import { buildVoidedSaleNotification } from '../../domain/notifications';
import { lendSchema, server } from '../../testing/postgres-shop';
import { raiseNotification } from '../../use-cases/notifications';
import { createPostgresCoreAdapters } from './adapters';
import {
  type Connection,
  type ConnectionPool,
  conSearchPathPorConexion,
  esPoolerModoTransaccion,
  type QueryResult,
} from './connections';
import { postgresCoreContext } from './context';

const counter = ['shop', 'sale', '01'] as const;

it('what a command inside another one did is kept or rolled back together with that one', async () => {
  const { transactionManager: manager, readModelStore: store } = createPostgresCoreAdapters(await lendSchema());
  const next = () => store.nextDocumentNumber(...counter);
  const both = manager.runInTransaction(async () => [await next(), await manager.runInTransaction(next)]);
  expect(await both).toEqual([1, 2]);
  const failing = manager.runInTransaction(async () => {
    await manager.runInTransaction(next);
    throw new Error('no');
  });
  await expect(failing).rejects.toThrow('no');
  expect(await next()).toBe(3);
});

it('a transaction with a failed statement isn’t reported as kept, unless the statement was in a step', async () => {
  const pool = await lendSchema();
  const { transactionManager: manager, readModelStore: store, executionContext } = createPostgresCoreAdapters(pool);
  const fail = async () => void (await executionContext.currentExecutor()?.query('SELECT 1 / 0'));
  const silent = manager.runInTransaction(async () => {
    await store.nextDocumentNumber(...counter);
    await fail().catch(() => undefined);
  });
  await expect(silent).rejects.toThrow('could not be kept');
  await manager.runInTransaction(async () => {
    await store.nextDocumentNumber(...counter);
    const step = async () => {
      await store.nextDocumentNumber(...counter);
      await fail();
    };
    await expect(manager.runStep(step)).rejects.toThrow('division by zero');
  });
  expect(await store.nextDocumentNumber(...counter)).toBe(2);
});

it('a command still succeeds if the database refuses its notice', async () => {
  const postgres = createPostgresCoreAdapters(await lendSchema());
  const { transactionManager: manager, readModelStore: store, executionContext } = postgres;
  const saveNotification = async () => void (await executionContext.currentExecutor()?.query('SELECT 1 / 0'));
  const core = { ...postgresCoreContext(postgres), readModelStore: { ...store, saveNotification } };
  const actor = { tenantId: 'shop', userId: 'ana', role: 'supervisor' } as const;
  await manager.runInTransaction(async () => {
    await store.nextDocumentNumber(...counter);
    await raiseNotification(core, actor, 'till', buildVoidedSaleNotification('shop', { saleId: 's', total: 1 }, ''));
  });
  expect(await store.nextDocumentNumber(...counter)).toBe(2);
});

it('a call that goes on after the end of its transaction writes nothing', async () => {
  const { transactionManager: manager, readModelStore: store } = createPostgresCoreAdapters(await lendSchema());
  let late: Promise<unknown> = Promise.resolve();
  let end = () => {};
  await manager.runInTransaction(async () => {
    late = new Promise<void>((resolve) => {
      end = resolve;
    }).then(() => store.nextDocumentNumber(...counter));
  });
  end();
  await expect(late).rejects.toThrow('is over');
  expect(await store.nextDocumentNumber(...counter)).toBe(1);
});

it('locks are taken once each, in one order, and only inside a transaction', async () => {
  const { transactionManager, lockManager, executionContext } = createPostgresCoreAdapters(await lendSchema());
  await expect(lockManager.acquireLocks([])).rejects.toThrow('requires an active transaction');
  const taken: unknown[] = [];
  const executor = {
    async query(_: string, values: unknown[] = []): Promise<QueryResult> {
      taken.push(...values);
      return { rows: [], rowCount: 0 };
    },
  };
  await executionContext.runInScope(executor, () => lockManager.acquireLocks([' b', 'b', 'ñ', 'a', '', 'Z']));
  expect(taken).toEqual(['Z', 'a', 'b', 'ñ']);
  await transactionManager.runInTransaction(() => lockManager.acquireLocks([]));
});

it('a company’s schema is set only within its transactions', async () => {
  const pool = await lendSchema();
  const path = async (from: Pick<ConnectionPool, 'query'>) =>
    ((await from.query('SELECT current_schema() AS name')).rows[0] as { name: string }).name;
  expect(await path(pool)).toMatch(/^shop_/);
  await expect(pool.query('SELECT * FROM nowhere')).rejects.toThrow('nowhere');
  const connection = await pool.connect();
  await connection.query(' begin');
  expect(await path(connection)).toMatch(/^shop_/);
  await connection.query('ROLLBACK');
  expect(await path(connection)).toBe('public');
  await connection.release();
  expect(await path(server)).toBe('public');
});

it('each connection of a company’s own pool is set to its schema once, with its name quoted', async () => {
  const said: string[] = [];
  const connection: Connection = {
    async query(text) {
      said.push(text);
      return { rows: [], rowCount: 0 };
    },
    release: () => undefined,
  };
  const pool = conSearchPathPorConexion({ query: connection.query, connect: async () => connection }, 'a"b');
  await pool.query('SELECT 1');
  await pool.query('SELECT 2');
  expect(said).toEqual(['SET search_path TO "a""b"', 'SELECT 1', 'SELECT 2']);
});

it.each([
  ['postgres://u:p@host:6543/db', true],
  ['postgres://host:5432/db', false],
  ['postgres://host/db', false],
  ['not an address', false],
])('%s leads to a pooler by transaction: %s', (url, expected) => {
  expect(esPoolerModoTransaccion(url)).toBe(expected);
});
