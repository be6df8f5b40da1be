import type { SqliteCoreAdapters } from '../../../core/adapters/sqlite/adapters';
import type { SyncState } from '../../../core/types/snapshot';
import { BackgroundWorker } from './background-worker';
import type { HttpSyncClient } from './http-clients';

const BATCH = 50;

export const NOTHING_SENT: SyncState = { status: 'idle', lastSyncAt: null, lastError: null, lastBatchSize: 0 };

/** Sends what this terminal did, oldest first. What the backend doesn't acknowledge is offered again. */
export class SyncWorker extends BackgroundWorker<SyncState> {
  constructor(
    private readonly store: Pick<SqliteCoreAdapters, 'syncOutboxStore' | 'eventStore'>,
    private readonly client: Pick<HttpSyncClient, 'push'>,
    /** The real company: practice stays in the terminal. */
    private readonly tenantId: string,
  ) {
    super('SyncWorker', NOTHING_SENT);
  }

  protected async cycle() {
    const { syncOutboxStore, eventStore } = this.store;
    const pendingCount = await eventStore.countPending(this.tenantId);
    // Noted before the request: a line that is down is when people ask how much is still to be sent.
    this.state = { ...this.state, pendingCount };
    const events = await syncOutboxStore.listPending(BATCH, this.tenantId);
    if (events.length === 0) return { lastBatchSize: 0 };
    console.log(`Syncing ${events.length} events...`);
    const accepted = await this.client.push(events);
    await syncOutboxStore.markSynced(accepted);
    console.log(`Sync completed for ${accepted.length} events.`);
    return {
      lastSyncAt: new Date().toISOString(),
      lastBatchSize: accepted.length,
      pendingCount: await eventStore.countPending(this.tenantId),
    };
  }
}
