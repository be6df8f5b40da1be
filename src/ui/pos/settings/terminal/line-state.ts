import type { PullSyncState, SyncState } from '../../../../core/types/snapshot';

const STATES = {
  idle: { text: 'OK', tone: 'ok' },
  syncing: { text: 'Sincronizando…', tone: 'accent' },
  error: { text: 'Error', tone: 'danger' },
};

/** If there is nothing to send, only the receiving side notices a broken connection. */
export const lastErrorOf = (sending: SyncState, receiving: PullSyncState) => sending.lastError || receiving.lastError;

/**
 * People who restored a backup, or who switch the till off for the night, rely on "OK": it says that everything was sent
 * and received. After a day without connection that takes several turns, with a pause between them.
 */
export function lineState(sending: SyncState, receiving: PullSyncState) {
  const hasError = Boolean(lastErrorOf(sending, receiving));
  if (receiving.receiving && !hasError) return { text: 'Recibiendo los datos del negocio…', tone: 'accent' };
  if (receiving.status === 'syncing') return STATES.syncing;
  if (sending.status !== 'idle') return STATES[sending.status];
  if (hasError) return STATES.error;
  const { pendingCount = 0, tooLargeCount = 0 } = sending;
  return receiving.moreFollows || pendingCount > tooLargeCount ? STATES.syncing : STATES.idle;
}
