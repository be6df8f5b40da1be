import { join } from 'node:path';
import { isRecord, isText } from '../../../core/domain/kinds';
import type { Workspace } from '../../../core/types/snapshot';
import { readJsonFile, writeJsonFile } from './json-file';

/** A terminal to which no backend has given a name. */
export const TERMINAL_ID = 'terminal-01';
/** A terminal that works from no location yet. */
export const UNBOUND_LOCATION = '';

/** What this terminal knows of itself and of its company's backend. */
export interface TerminalSettings {
  backendUrl?: string;
  token?: string;
  tenantId?: string;
  tenantDisplayName?: string;
  deviceLabel?: string;
  workspace?: Workspace;
  locationId?: string;
  practiceLocationId?: string;
  /** A worker locked the screen, and nobody has come back since. */
  locked?: boolean;
}

export interface BackendConnection {
  baseUrl: string;
  token: string;
}

/** What ties the terminal to its company must be there as it was written, or not at all. */
const isSettings = (value: unknown): value is TerminalSettings =>
  isRecord(value) && ['backendUrl', 'token', 'tenantId'].every((field) => isTextOrNothing(value[field]));

const isTextOrNothing = (value: unknown) => value === undefined || value === null || typeof value === 'string';

export class TerminalSettingsStore {
  /** What the terminal goes by while it runs: others write the file only while it is closed. */
  current: Readonly<TerminalSettings> = {};

  private readonly path: string;

  constructor(userDataDir: string) {
    this.path = join(userDataDir, 'terminal-settings.json');
  }

  /** For the start. Only a missing file means a new terminal: any other would open as another company's. */
  load() {
    this.current = this.read() ?? {};
  }

  private read(): TerminalSettings | undefined {
    const file = readJsonFile(this.path);
    if (file.state === 'missing') return undefined;
    if (file.state === 'read' && isSettings(file.value)) return file.value;
    throw new Error(
      `No se puede leer ${this.path}, que dice de qué negocio es esta terminal. Recupera ese archivo y vuelve a abrir el programa.`,
    );
  }

  /**
   * A damaged or locked file is left as it is: writing over it would cut the till off from its company. One that was
   * thrown away comes back. Answers whether the change is stored.
   */
  merge(fields: Partial<TerminalSettings>): boolean {
    let stored: TerminalSettings | undefined;
    try {
      stored = this.read();
    } catch {
      console.error('[CoreService] terminal-settings.json no se puede leer; no se guarda el cambio.');
      return false;
    }
    const merged = { ...(stored ?? this.current), ...fields };
    // It holds the bearer token: only the terminal's own user may read it.
    writeJsonFile(this.path, merged, 0o600);
    this.current = merged;
    return true;
  }

  /** For what the terminal does anyway, even where its next start won't know of it. */
  remember(fields: Partial<TerminalSettings>) {
    try {
      this.merge(fields);
    } catch (error) {
      console.error('[CoreService] terminal-settings.json no se puede escribir:', error);
    }
  }
}

export function backendConnectionOf({ backendUrl, token }: TerminalSettings): BackendConnection | undefined {
  return backendUrl && token ? { baseUrl: backendUrl, token } : undefined;
}

/** The backend knows the terminal by the subject of its token; the token itself is checked there. */
export function terminalIdOf(token: string) {
  try {
    const claims: unknown = JSON.parse(Buffer.from(token.split('.')[1] ?? '', 'base64url').toString('utf8'));
    return isRecord(claims) && isText(claims.sub) ? `t-${claims.sub.slice(0, 8)}` : TERMINAL_ID;
  } catch {
    return TERMINAL_ID;
  }
}
