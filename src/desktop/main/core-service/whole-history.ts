import { awaitedHistory } from '../../../core/domain/company-history';
import { DomainError } from '../../../core/domain/domain-error';
import type { CoreService } from './core-service';

/**
 * Throws until this till has received the company's whole history once. On a new computer that takes minutes. Until
 * then the till knows only old prices, and would give out numbers that are used already.
 */
export async function requireWholeHistory({ sync, workspace, sqlite, realTenantId, pullSyncState }: CoreService) {
  if (workspace !== 'real' || !sync.connection || !sqlite) return;
  if (await sqlite.syncPullCursorStore.hasWholeHistory(realTenantId)) return;
  throw new DomainError(awaitedHistory(pullSyncState));
}

/** For commands that take money or give it back: they give out numbers of documents. */
export const withWholeHistory =
  <Request, Answer>(service: CoreService, operation: (request: Request) => Promise<Answer>) =>
  async (request: Request) => {
    await requireWholeHistory(service);
    return operation(request);
  };
