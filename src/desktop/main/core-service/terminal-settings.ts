import { join } from 'node:path';
import { isRecord, isText } from '../../../core/domain/kinds';
import type { Workspace } from '../../../core/types/snapshot';
import { readJsonFile, writeJsonFile } from './json-file';

/** The id of a terminal that no backend knows. */
export const TERMINAL_ID = 'terminal-01';
/** The location of a terminal that has none yet. */
export const UNBOUND_LOCATION = '';

/** What this terminal knows about itself and its company's backend. */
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

/** The fields that connect the terminal with its company must be texts or missing. Otherwise the file is damaged. */
const isSettings = (value: unknown): value is TerminalSettings =>
  isRecord(value) && ['backendUrl', 'token', 'tenantId'].every((field) => isTextOrNothing(value[field]));

const isTextOrNothing = (value: unknown) => value === undefined || value === null || typeof value === 'string';

export class TerminalSettingsStore {
  /**
   * The settings that the terminal uses while it runs. The file isn't read again for them, since people only edit it
   * while the terminal is closed.
   */
  current: Readonly<TerminalSettings> = {};

  private readonly path: string;

  constructor(userDataDir: string) {
    this.path = join(userDataDir, 'terminal-settings.json');
  }

  /**
   * Reads the settings at the start. Only a missing file means a new terminal. If a damaged file counted as missing
   * too, the terminal would open another company.
   */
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
   * Changes some settings. If the file can't be read, it stays as it is: writing over it would cut the till off from
   * its company. A file that was deleted is written again. Answers whether the change is stored.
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
    // The file contains the token, so only the terminal's own user may read it.
    writeJsonFile(this.path, merged, 0o600);
    this.current = merged;
    return true;
  }

  /** Like `merge`, for changes that the terminal makes even if they can't be saved for its next start. */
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

/** The terminal's id, made from the subject of its token. Only the backend checks whether the token is valid. */
export function terminalIdOf(token: string) {
  try {
    const claims: unknown = JSON.parse(Buffer.from(token.split('.')[1] ?? '', 'base64url').toString('utf8'));
    return isRecord(claims) && isText(claims.sub) ? `t-${claims.sub.slice(0, 8)}` : TERMINAL_ID;
  } catch {
    return TERMINAL_ID;
  }
}
