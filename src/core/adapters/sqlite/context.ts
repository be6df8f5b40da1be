import type { TerminalContext } from '../../types/context';
import { SystemClock } from '../clock';
import { SimpleIdGenerator } from '../id-generator';
import { DefaultUnitPolicyResolver } from '../unit-policy-resolver';
import type { SqliteCoreAdapters } from './adapters';

/** The core over a terminal's file. */
export const sqliteCoreContext = (sqlite: SqliteCoreAdapters): TerminalContext => ({
  eventStore: sqlite.eventStore,
  readModelStore: sqlite.readModelStore,
  syncQueue: sqlite.syncQueue,
  tenantConfigStore: sqlite.tenantConfigStore,
  unitPolicyResolver: new DefaultUnitPolicyResolver(),
  transactionManager: sqlite.transactionManager,
  lockManager: sqlite.lockManager,
  operationIdempotencyStore: sqlite.operationIdempotencyStore,
  revaluationAuditStore: sqlite.revaluationAuditStore,
  clock: new SystemClock(),
  idGenerator: new SimpleIdGenerator(),
});
