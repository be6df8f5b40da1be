import { expect, it } from 'vitest';
import type { PullSyncState, SyncState } from '../../../../core/types/snapshot';
import { lineState } from './line-state';

const IDLE = { status: 'idle', lastSyncAt: '2026-01-05T10:00:00.000Z', lastError: null, lastBatchSize: 0 } as const;

it.each<[string, Partial<SyncState>, Partial<PullSyncState>]>([
  ['OK', {}, {}],
  ['OK', {}, { moreFollows: false }],
  ['Sincronizando…', { status: 'syncing' }, {}],
  ['Sincronizando…', {}, { status: 'syncing' }],
  // Between two turns of a long backlog.
  ['Sincronizando…', {}, { moreFollows: true }],
  ['Sincronizando…', { pendingCount: 4301 }, {}],
  ['OK', { pendingCount: 1, tooLargeCount: 1 }, {}],
  ['Error', { pendingCount: 4301 }, { status: 'error', lastError: 'Sin conexión', moreFollows: true }],
  ['Error', { status: 'error', lastError: 'Sin conexión' }, {}],
  ['Recibiendo los datos del negocio…', {}, { receiving: {} }],
  ['Error', {}, { status: 'error', lastError: 'Sin conexión', receiving: {} }],
])('says "%s" where sending is %j and receiving %j', (text, sending, receiving) => {
  expect(lineState({ ...IDLE, ...sending }, { ...IDLE, lastNewCount: 0, ...receiving }).text).toBe(text);
});
