import type { CoreContext } from '../../types/context';
import { SystemClock } from '../clock';
import { SimpleIdGenerator } from '../id-generator';
import { DefaultUnitPolicyResolver } from '../unit-policy-resolver';
import type { PostgresCoreAdapters } from './adapters';

/** The core over a company's schema on the server. */
export const postgresCoreContext = (postgres: PostgresCoreAdapters): CoreContext => ({
  eventStore: postgres.eventStore,
  readModelStore: postgres.readModelStore,
  syncQueue: postgres.syncQueue,
  tenantConfigStore: postgres.tenantConfigStore,
  unitPolicyResolver: new DefaultUnitPolicyResolver(),
  transactionManager: postgres.transactionManager,
  lockManager: postgres.lockManager,
  operationIdempotencyStore: postgres.operationIdempotencyStore,
  revaluationAuditStore: postgres.revaluationAuditStore,
  clock: new SystemClock(),
  idGenerator: new SimpleIdGenerator(),
});
