import { WEB_POS_TERMINAL } from '../domain/document-numbers';
import type { CoreContext } from '../types/context';
import { projectEvent } from './project/project-event';

/*
 * The server keeps its own records of what the terminals send: workers take events from its queue, each those of its
 * own partitions.
 */

type ProjectionContext = Pick<CoreContext, 'transactionManager' | 'syncQueue' | 'readModelStore' | 'tenantConfigStore'>;

export interface ProjectionCycle {
  batchSize: number;
  /** Absent: all. */
  partitions?: number[];
  /** Also the events of the web point of sale, which writes the server's records by itself. */
  reproject?: boolean;
}

/** All or nothing: after a failure the events wait again. */
export function runProjectionCycle(core: ProjectionContext, { batchSize, partitions, reproject }: ProjectionCycle) {
  const { transactionManager: manager } = core;
  // An event that no record can hold is passed over; what it had already written must not stay.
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

/** Puts back what a worker took and may not have finished; answers how many events. */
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
