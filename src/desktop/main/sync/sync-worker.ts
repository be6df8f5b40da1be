import type { SqliteCoreAdapters } from '../../../core/adapters/sqlite/adapters';
import type { DomainEvent } from '../../../core/types/events';
import type { SyncState } from '../../../core/types/snapshot';
import { BackgroundWorker } from './background-worker';
import { type HttpSyncClient, TooMuchAtOnce } from './http-clients';

const BATCH = 50;

export const NOTHING_SENT: SyncState = { status: 'idle', lastSyncAt: null, lastError: null, lastBatchSize: 0 };

/**
 * Sends what this terminal did, oldest first. What the backend doesn't acknowledge is offered again; what exceeds its size
 * even alone waits for the next start and holds up no other.
 */
export class SyncWorker extends BackgroundWorker<SyncState> {
  /** How many it takes at once, as far as is known. */
  private batch = BATCH;
  private readonly tooLarge = new Set<string>();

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
    const waiting = await syncOutboxStore.listPending(this.batch + this.tooLarge.size, this.tenantId);
    const events = waiting.filter(({ eventId }) => !this.tooLarge.has(eventId)).slice(0, this.batch);
    if (events.length === 0) return { lastBatchSize: 0 };
    console.log(`Syncing ${events.length} events...`);
    const accepted = await this.offer(events);
    await syncOutboxStore.markSynced(accepted);
    console.log(`Sync completed for ${accepted.length} events.`);
    return {
      lastSyncAt: new Date().toISOString(),
      lastBatchSize: accepted.length,
      pendingCount: await eventStore.countPending(this.tenantId),
      tooLargeCount: this.tooLarge.size,
    };
  }

  /** Half as many after a refusal for size, until they fit. */
  private async offer(events: readonly DomainEvent[]): Promise<string[]> {
    try {
      const accepted = await this.client.push(events);
      this.batch = Math.min(BATCH, 2 * this.batch);
      return accepted;
    } catch (error) {
      const [first] = events;
      if (!first || !(error instanceof TooMuchAtOnce)) throw error;
      this.batch = Math.ceil(events.length / 2);
      if (events.length > 1) return this.offer(events.slice(0, this.batch));
      console.error('[sync] evento demasiado grande para el servidor:', first.type, first.eventId);
      this.tooLarge.add(first.eventId);
      return [];
    }
  }
}
