import { WEB_POS_TERMINAL } from '../domain/document-numbers';
import type { CoreContext } from '../types/context';
import { projectEvent } from './project/project-event';

/*
 * A server builds its own records from the events that the terminals send. Its workers take the events from a queue,
 * and each worker takes only those of its own partitions.
 */

type ProjectionContext = Pick<CoreContext, 'transactionManager' | 'syncQueue' | 'readModelStore' | 'tenantConfigStore'>;

export interface ProjectionCycle {
  batchSize: number;
  /** Absent: all. */
  partitions?: number[];
  /**
   * Takes the events of the web point of sale too. They are normally skipped, since it writes the server's records
   * itself.
   */
  reproject?: boolean;
}

/** All or nothing: after a failure the events are in the queue again. */
export function runProjectionCycle(core: ProjectionContext, { batchSize, partitions, reproject }: ProjectionCycle) {
  const { transactionManager: manager } = core;
  // An event that can't be stored is skipped. What it had already written must be undone.
  const wholly = <Result>(body: () => Promise<Result>) => manager.runStep?.(body) ?? body();
  return manager.runInTransaction(async () => {
    const events = await core.syncQueue.dequeue(batchSize, partitions);
    let applied = 0;
    for (const event of events) {
      if (event.terminalId === WEB_POS_TERMINAL && !reproject) continue;
      if ((await projectEvent(core.readModelStore, event, core.tenantConfigStore, wholly)) === 'applied') applied += 1;
    }
    return { processed: events.length, applied, skipped: events.length - applied };
  });
}

/** Puts events back into the queue that a worker took and may not have finished. Returns how many. */
export async function reconcileRecentlyDequeued(
  core: Pick<ProjectionContext, 'transactionManager' | 'syncQueue'>,
  { withinMs, partitions }: { withinMs: number; partitions?: number[] },
) {
  const { syncQueue } = core;
  if (!syncQueue.requeueRecentlyDequeued) return 0;
  return core.transactionManager.runInTransaction(
    async () => (await syncQueue.requeueRecentlyDequeued?.(withinMs, partitions)) ?? 0,
  );
}
