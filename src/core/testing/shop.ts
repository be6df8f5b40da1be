import { SystemClock } from '../adapters/clock';
import { createSqliteCoreAdapters, type SqliteCoreAdapters } from '../adapters/sqlite/adapters';
import { sqliteCoreContext } from '../adapters/sqlite/context';
import { GENESIS_TIME } from '../domain/events';
import { buildDefaultTenantConfig } from '../domain/settings/tenant-config';
import type { Actor, RoleCode } from '../types/actor';
import type { CoreContext, TerminalContext } from '../types/context';
import type { LocationReadModel } from '../types/locations';
import type { TenantConfig } from '../types/tenant-config';

/** Where a test shop keeps its records: in a terminal's file, or in a company's schema on a server. */
export interface TestStore {
  core: TerminalContext;
  /** On a server, the parts that only a terminal has are missing. Tests of those parts run only on SQLite. */
  adapters: SqliteCoreAdapters;
  /** All rows of a table, always in the same order. */
  rowsOf(table: string): Promise<unknown[]>;
}

type OpenStore = (dbPath: string) => Promise<TestStore>;

export const terminalStore: OpenStore = async (dbPath) => {
  const adapters = createSqliteCoreAdapters({ dbPath });
  return {
    core: sqliteCoreContext(adapters),
    adapters,
    rowsOf: async (table) => adapters.db.prepare(`SELECT * FROM ${table} ORDER BY 1`).all(),
  };
};

let openStore = terminalStore;

/** Runs the tests of this process on another store. */
export function chooseTestStore(chosen: OpenStore) {
  openStore = chosen;
}

/** A small shop for tests: the real store in memory, one business, a shop floor and a warehouse. */
export interface TestShop extends TerminalContext {
  /** The file itself, the outbox and the pull cursor. */
  adapters: SqliteCoreAdapters;
  rowsOf: TestStore['rowsOf'];
  tenantId: string;
  terminalId: string;
  /** "Tienda", of type "store". */
  tienda: LocationReadModel;
  /** "Almacén", of type "warehouse". */
  almacen: LocationReadModel;
  /** Who issues a command, and from which till: `{ ...shop.as('cashier'), saleId }`. */
  as(role: RoleCode, rights?: Partial<Actor>): { actor: Actor; terminalId: string };
  actor(role: RoleCode, rights?: Partial<Actor>): Actor;
  /** Changes policies without a command. */
  configure(changes: Partial<TenantConfig>): Promise<TenantConfig>;
}

export interface TestShopOptions {
  tenantId?: string;
  terminalId?: string;
  config?: Partial<TenantConfig>;
  /** The file of another terminal or of a shop that was started before. Absent: the shop is kept in memory. */
  dbPath?: string;
  clock?: CoreContext['clock'];
  /** Absent: the store that all tests of this run use. */
  store?: OpenStore;
}

export async function createTestShop(options: TestShopOptions = {}): Promise<TestShop> {
  const { tenantId = 'shop', terminalId = 'till-1', config = {}, dbPath = ':memory:' } = options;
  const { core, adapters, rowsOf } = await (options.store ?? openStore)(dbPath);
  const clock = options.clock ?? new SystemClock();
  const { readModelStore, tenantConfigStore } = core;

  const createdAt = clock.nowISO();
  const location = (locationId: string, name: string, type: LocationReadModel['type']): LocationReadModel => ({
    tenantId,
    locationId,
    code: locationId.toUpperCase(),
    name,
    type,
    active: true,
    createdAt,
    updatedAt: createdAt,
  });
  const tienda = location('tienda', 'Tienda', 'store');
  const almacen = location('almacen', 'Almacén', 'warehouse');
  await readModelStore.saveLocation(tienda);
  await readModelStore.saveLocation(almacen);
  await tenantConfigStore.saveTenantConfig({ ...buildDefaultTenantConfig(tenantId), ...config }, GENESIS_TIME);

  const actor = (role: RoleCode, rights: Partial<Actor> = {}): Actor => ({ tenantId, userId: role, role, ...rights });
  return {
    ...core,
    clock,
    adapters,
    rowsOf,
    tenantId,
    terminalId,
    tienda,
    almacen,
    actor,
    as: (role, rights) => ({ actor: actor(role, rights), terminalId }),
    async configure(changes) {
      const stored = (await tenantConfigStore.getByTenantId(tenantId)) ?? buildDefaultTenantConfig(tenantId);
      const changed = { ...stored, ...changes };
      await tenantConfigStore.saveTenantConfig(changed, clock.nowISO());
      return changed;
    },
  };
}
