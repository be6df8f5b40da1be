import { config } from '../../../../package.json';
import type { BackendConnection } from './terminal-settings';

/** Where a terminal looks for its company's backend until its own settings say so. */
export const defaultBackendUrl = (packaged: boolean) =>
  process.env.SYNC_BACKEND_URL || (packaged ? config.backendUrl : 'http://127.0.0.1:8787');

export interface BackendRequest {
  method?: 'GET' | 'POST' | 'PUT';
  body?: unknown;
  /** Without one the request waits as long as the line holds. */
  timeoutMs?: number;
  /** In place of the platform's own `fetch`. */
  fetchImpl?: typeof fetch;
}

/** One request to the company's backend; fails only when no answer came. */
export function askBackend(connection: BackendConnection, path: string, request: BackendRequest = {}) {
  const { method = 'GET', body, timeoutMs, fetchImpl = fetch } = request;
  // An id of dots alone would climb to another address.
  if (/\/\.{1,2}(?=[/?]|$)/.test(path)) throw new Error('La dirección no es válida.');
  return fetchImpl(connection.baseUrl.replace(/\/+$/, '') + path, {
    method,
    // Neither the token nor the shop's data go anywhere else than to the address in the settings.
    redirect: 'manual',
    headers: {
      authorization: `Bearer ${connection.token}`,
      ...(body === undefined ? {} : { 'content-type': 'application/json' }),
    },
    ...(body === undefined ? {} : { body: JSON.stringify(body) }),
    ...(timeoutMs === undefined ? {} : { signal: AbortSignal.timeout(timeoutMs) }),
  });
}

/** What a good answer holds. Where a line wants a sign-in first, its own page answers in the backend's place. */
export async function contentOf(answer: Response): Promise<unknown> {
  const text = await answer.text();
  try {
    return JSON.parse(text);
  } catch {
    throw new Error(
      'Respondió otra página en lugar del servidor. Revisa si tu conexión a internet pide iniciar sesión.',
    );
  }
}

/** For what a person asked for: a line that is down is told in their words. */
export async function fetchBackend(
  connection: BackendConnection,
  path: string,
  request: BackendRequest,
  action: string,
) {
  try {
    return await askBackend(connection, path, request);
  } catch {
    throw new Error(`Sin conexión con el servidor: no se pudo ${action}. Revisa la conexión e intenta de nuevo.`);
  }
}
