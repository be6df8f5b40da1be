import { isRecord } from '../../../core/domain/kinds';
import type { DomainEvent } from '../../../core/types/events';
import { askBackend, type BackendRequest, contentOf } from '../core-service/backend';
import type { BackendConnection } from '../core-service/terminal-settings';

export type ClientOptions = BackendConnection & Pick<BackendRequest, 'fetchImpl'>;

const EVENTS = '/v1/sync/events';

/** What was sent exceeds what the backend takes at once. */
export class TooMuchAtOnce extends Error {}

async function asJson(answer: Response, action: string) {
  if (answer.status === 413) throw new TooMuchAtOnce(`${action} failed: HTTP 413`);
  if (!answer.ok) throw new Error(`${action} failed: HTTP ${answer.status} ${await answer.text().catch(() => '')}`);
  const body = await contentOf(answer);
  return isRecord(body) ? body : {};
}

/** Hands this terminal's events to the backend. */
export class HttpSyncClient {
  constructor(private readonly options: ClientOptions) {}

  /** The ids of the events that the backend has taken. */
  async push(events: readonly DomainEvent[]): Promise<string[]> {
    if (events.length === 0) return [];
    const { fetchImpl } = this.options;
    const answer = await askBackend(this.options, EVENTS, { method: 'POST', body: { events }, fetchImpl });
    const { accepted } = await asJson(answer, 'sync push');
    return Array.isArray(accepted)
      ? accepted.flatMap((event) => (isRecord(event) && typeof event.eventId === 'string' ? [event.eventId] : []))
      : [];
  }
}

/** The next events of the company, as they came over the line. */
export interface PulledPage {
  events: unknown[];
  /** The backend's position of the last of them. */
  cursor: number;
  hasMore: boolean;
}

/** No company does more between two pages. A position beyond would leave the terminal deaf for ever. */
const FARTHEST = 1_000_000_000;

const isNext = (cursor: unknown, since: number): cursor is number =>
  typeof cursor === 'number' && Number.isSafeInteger(cursor) && cursor >= since && cursor - since <= FARTHEST;

export class HttpPullClient {
  constructor(private readonly options: ClientOptions) {}

  async pull(since: number, limit: number): Promise<PulledPage> {
    const query = `?since=${encodeURIComponent(since)}&limit=${encodeURIComponent(limit)}`;
    const answer = await askBackend(this.options, EVENTS + query, { fetchImpl: this.options.fetchImpl });
    const { events, cursor, hasMore } = await asJson(answer, 'sync pull');
    return {
      events: Array.isArray(events) ? events : [],
      cursor: isNext(cursor, since) ? cursor : since,
      hasMore: Boolean(hasMore),
    };
  }
}
