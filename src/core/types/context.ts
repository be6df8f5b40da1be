import type {
  Clock,
  ConcurrencyLockManager,
  EventStore,
  IdGenerator,
  OperationIdempotencyStore,
  RevaluationAuditStore,
  SyncQueue,
  TenantConfigStore,
  TransactionManager,
  UnitPolicyResolver,
} from './ports';
import type { ReadModelStore, TerminalReads } from './read-model-store';

/** Everything that a command needs from outside. Storage, the time and new ids come only from here. */
export interface CoreContext {
  eventStore: EventStore;
  readModelStore: ReadModelStore;
  syncQueue: SyncQueue;
  tenantConfigStore: TenantConfigStore;
  unitPolicyResolver: UnitPolicyResolver;
  transactionManager: TransactionManager;
  lockManager: ConcurrencyLockManager;
  operationIdempotencyStore: OperationIdempotencyStore;
  revaluationAuditStore: RevaluationAuditStore;
  clock: Clock;
  idGenerator: IdGenerator;
}

/** The core over a terminal's own file. */
export interface TerminalContext extends CoreContext {
  readModelStore: ReadModelStore & TerminalReads;
}
