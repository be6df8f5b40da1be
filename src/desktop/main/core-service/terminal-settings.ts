import { join } from 'node:path';
import type { Workspace } from '../../../core/types/snapshot';
import { isRecord, readJsonFile, writeJsonFile } from './json-file';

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
}

export interface BackendConnection {
  baseUrl: string;
  token: string;
}

export class TerminalSettingsStore {
  private readonly path: string;

  constructor(userDataDir: string) {
    this.path = join(userDataDir, 'terminal-settings.json');
  }

  read(): TerminalSettings | undefined {
    const file = readJsonFile(this.path);
    return file.state === 'read' && isRecord(file.value) ? file.value : undefined;
  }

  /** A damaged or locked file is left as it is: writing over it would cut the till off from its company. */
  merge(fields: Partial<TerminalSettings>): TerminalSettings {
    const file = readJsonFile(this.path);
    if (file.state !== 'missing' && !(file.state === 'read' && isRecord(file.value))) {
      console.error('[CoreService] terminal-settings.json no se puede leer; no se guarda el cambio.');
      return fields;
    }
    const merged: TerminalSettings = {
      ...(file.state === 'read' && isRecord(file.value) ? file.value : {}),
      ...fields,
    };
    // It holds the bearer token: only the terminal's own user may read it.
    writeJsonFile(this.path, merged, 0o600);
    return merged;
  }
}

export function backendConnectionOf(settings: TerminalSettings | undefined): BackendConnection | undefined {
  const { backendUrl, token } = settings ?? {};
  return backendUrl && token ? { baseUrl: backendUrl, token } : undefined;
}
