import {
  PostgresOperationIdempotencyStore,
  PostgresRevaluationAuditStore,
  PostgresTenantConfigStore,
} from './bookkeeping';
import { type ConnectionPool, hearErrors } from './connections';
import {
  CompanyTurns,
  PostgresEventIdempotencyStore,
  PostgresEventStore,
  PostgresOversoldStore,
  PostgresSyncPullStore,
  PostgresSyncQueue,
} from './events';
import { createPostgresReadModelStore } from './read-model-store';
import { Statements } from './statements';
import { PostgresConcurrencyLockManager, PostgresExecutionContext, PostgresTransactionManager } from './transactions';

export type PostgresCoreAdapters = ReturnType<typeof createPostgresCoreAdapters>;

/**
 * The stores of the core on a company's server. They use the schema to which the pool's connections are set. Clock, ids
 * and unit policies come from the server program.
 */
export function createPostgresCoreAdapters(pool: ConnectionPool) {
  hearErrors(pool);
  const executionContext = new PostgresExecutionContext();
  const transactionManager = new PostgresTransactionManager(pool, executionContext);
  const lockManager = new PostgresConcurrencyLockManager(executionContext);
  const sql = new Statements(pool, executionContext);
  const turns = new CompanyTurns(transactionManager, lockManager);
  return {
    executionContext,
    transactionManager,
    lockManager,
    eventStore: new PostgresEventStore(sql, turns),
    syncQueue: new PostgresSyncQueue(sql, turns),
    syncPullStore: new PostgresSyncPullStore(sql),
    readModelStore: createPostgresReadModelStore(sql),
    oversoldStore: new PostgresOversoldStore(sql),
    eventIdempotencyStore: new PostgresEventIdempotencyStore(sql, turns),
    tenantConfigStore: new PostgresTenantConfigStore(sql),
    operationIdempotencyStore: new PostgresOperationIdempotencyStore(sql),
    revaluationAuditStore: new PostgresRevaluationAuditStore(sql),
  };
}
