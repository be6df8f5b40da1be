import pg from 'pg';
import { afterAll, afterEach, inject } from 'vitest';
import { createPostgresCoreAdapters } from '../adapters/postgres/adapters';
import { type ConnectionPool, withSearchPath } from '../adapters/postgres/connections';
import { postgresCoreContext } from '../adapters/postgres/context';
import { createCompanyTables } from '../adapters/postgres/schema';
import type { SqliteCoreAdapters } from '../adapters/sqlite/adapters';
import type { DomainEvent } from '../types/events';
import type { TestStore } from './shop';

const host = inject('postgresHost');

/**
 * All test shops have the same name, and a company's lock holds in its whole database. So each process has a database
 * of its own.
 */
const database = `tests_${process.env.VITEST_POOL_ID}`;
const office = new pg.Client({ host, user: 'postgres', database: 'postgres' });
await office.connect();
const known = await office.query('SELECT 1 FROM pg_database WHERE datname = $1', [database]);
if (known.rows.length === 0) await office.query(`CREATE DATABASE ${database}`);
await office.end();

/** The connections of this process. */
export const server = new pg.Pool({ host, user: 'postgres', database, max: 12 });
afterAll(() => server.end());

/** Creating forty tables takes longer than most tests. So a schema is emptied and used again, also by the next file. */
const schemas: ConnectionPool[] = [];
let lent = 0;
afterEach(() => {
  lent = 0;
});

/** A company's schema, empty. */
export async function lendSchema(): Promise<ConnectionPool> {
  const number = lent++;
  const known = schemas[number] ?? (await openSchema(`shop_${number}`));
  schemas[number] = known;
  await known.query(EMPTY);
  return known;
}

async function openSchema(schema: string) {
  const pool = withSearchPath(server, schema);
  await server.query(`CREATE SCHEMA IF NOT EXISTS ${schema}`);
  await createCompanyTables(pool);
  return pool;
}

const EMPTY = `DO $$ DECLARE company_table text; BEGIN
  FOR company_table IN SELECT tablename FROM pg_tables WHERE schemaname = current_schema() LOOP
    EXECUTE 'DELETE FROM ' || company_table;
  END LOOP;
END $$`;

/** The store that `createTestShop` uses in these tests. */
export function serverStore(pool: ConnectionPool): TestStore {
  const postgres = createPostgresCoreAdapters(pool);
  const core = postgresCoreContext(postgres);
  const readModelStore = {
    ...core.readModelStore,
    productChangesSince: () => ({ revision: 0 }),
    findLatestPlaceOf: async () => undefined,
    stockChangesSince: () => ({ revision: 0 }),
    productsSoldWithoutStock: () => [],
    listProductsAsJson: async (tenantId: string) => {
      const products = await core.readModelStore.listProducts(tenantId, true);
      return [Buffer.from(JSON.stringify(products).slice(1, -1))];
    },
  };
  const syncOutboxStore = {
    listPending: async (limit: number) => {
      const waiting = await pool.query(
        'SELECT event_json FROM core_sync_outbox WHERE dequeued_at IS NULL ORDER BY outbox_id LIMIT $1',
        [limit],
      );
      return waiting.rows.map((row) => (row as { event_json: DomainEvent }).event_json);
    },
    markSynced: async (eventIds: string[]) => {
      await pool.query('UPDATE core_sync_outbox SET dequeued_at = NOW() WHERE event_id = ANY($1)', [eventIds]);
    },
  };
  return {
    core: { ...core, readModelStore },
    adapters: { ...postgres, readModelStore, syncOutboxStore } as unknown as SqliteCoreAdapters,
    rowsOf: async (table) => {
      const { rows } = await pool.query(`SELECT * FROM ${table} AS record ORDER BY record::text`);
      return rows;
    },
  };
}
