import type { Database } from 'better-sqlite3';
import type { DomainEvent } from '../../../core/types/events';

/** Where this terminal's own events stand among themselves; the backend keeps them in that order. */
export interface OwnEvents {
  /** Nothing for an event of another terminal. */
  positionOf(eventId: string): number | undefined;
  /** What this terminal did to one record from a position on. */
  listFrom(position: number, aggregateId: string): DomainEvent[];
  firstUnsent(tenantId: string): number;
}

export function ownEvents(db: Database): OwnEvents {
  const position = db.prepare<[string], { at: number }>(
    'SELECT outbox_id AS at FROM core_sync_outbox WHERE event_id = ?',
  );
  // CROSS JOIN: from the record's few events to the outbox, never the other way round.
  const from = db.prepare<[string, number], { event_json: string }>(
    `SELECT own.event_json FROM core_events AS event CROSS JOIN core_sync_outbox AS own
     WHERE event.aggregate_id = ? AND own.event_id = event.event_id AND own.outbox_id >= ? ORDER BY own.outbox_id`,
  );
  const unsent = db.prepare<[string], { at: number }>(
    `SELECT outbox_id AS at FROM core_sync_outbox WHERE tenant_id = ? AND dequeued_at IS NULL
     ORDER BY outbox_id LIMIT 1`,
  );
  const next = db.prepare<[], { at: number }>('SELECT ifnull(max(outbox_id), 0) + 1 AS at FROM core_sync_outbox');
  return {
    positionOf: (eventId) => position.get(eventId)?.at,
    listFrom: (first, aggregateId) => from.all(aggregateId, first).map((row) => JSON.parse(row.event_json)),
    firstUnsent: (tenantId) => (unsent.get(tenantId) ?? next.get())?.at ?? 1,
  };
}
