import { isRecord, isText } from '../../../core/domain/kinds';

/** What a request came to, with the backend's own words for a refusal. */
export interface Explained {
  ok: boolean;
  status: number;
  body: unknown;
  reason?: string;
}

const textIn = (value: unknown) => (isText(value) ? value : undefined);

/** Reads an answer whole, within the request's time; a line that is slow or down is told in the caller's words. */
export async function explained(
  request: Promise<Response>,
  words: { slow: string; offline: string },
): Promise<Explained> {
  try {
    const answer = await request;
    const text = await answer.text();
    const { ok, status } = answer;
    const body = parsed(text);
    // Where a line wants a sign-in first, its own page answers in the server's place.
    if (ok && text && body === undefined) throw new Error(words.offline);
    if (ok) return { ok, status, body };
    const { error, message } = isRecord(body) ? body : {};
    return { ok, status, body, reason: (isRecord(error) ? textIn(error.message) : undefined) ?? textIn(message) };
  } catch (error) {
    const { name } = error instanceof Error ? error : { name: '' };
    if (name === 'TimeoutError' || name === 'AbortError') throw new Error(words.slow);
    // What `fetch` throws when no connection came about or one broke off.
    if (error instanceof TypeError) throw new Error(words.offline);
    throw error;
  }
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
