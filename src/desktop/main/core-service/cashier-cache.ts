import { join } from 'node:path';
import { isRecord } from '../../../core/domain/kinds';
import { isRoleCode } from '../../../core/domain/roles';
import type { PermissionKey, RoleCode } from '../../../core/types/actor';
import { askBackend } from './backend';
import type { CoreService } from './core-service';
import { readJsonFile, writeJsonFile } from './json-file';
import { backendConnectionOf } from './terminal-settings';

/** A worker as this terminal stores them. With that it can check a PIN without a connection. */
export interface CashierCacheEntry {
  cashierId: string;
  name: string;
  role: RoleCode;
  active: boolean;
  /** Null if the worker has no PIN yet. */
  pinHash: string | null;
  locationIds: string[];
  permissions: PermissionKey[];
  maxDiscountPct: number | null;
}

export const canSignIn = ({ active, pinHash }: CashierCacheEntry) => active && Boolean(pinHash);

/** Reads the record of a worker. The backend sends it in its list of cashiers and in its answer to a sign-in. */
export function cashierFromBackend(record: Record<string, unknown>): CashierCacheEntry {
  return {
    cashierId: String(record.cashier_id),
    name: String(record.name),
    // A role that this version doesn't know gives no rights.
    role: (isRoleCode(record.role) ? record.role : String(record.role)) as RoleCode,
    active: Boolean(record.active),
    pinHash: typeof record.pin_verifier === 'string' ? record.pin_verifier : null,
    locationIds: listOf<string>(record.location_ids),
    permissions: listOf<PermissionKey>(record.permissions),
    maxDiscountPct: typeof record.max_discount_pct === 'number' ? record.max_discount_pct : null,
  };
}

export const listOf = <Item>(value: unknown): Item[] => (Array.isArray(value) ? value : []);

export class CashierCacheStore {
  private readonly path: string;

  constructor(userDataDir: string) {
    this.path = join(userDataDir, 'cashiers-cache.json');
  }

  read(): CashierCacheEntry[] {
    const file = readJsonFile(this.path);
    return file.state === 'read' ? (listOf<CashierCacheEntry>(file.value).filter(isRecord) as CashierCacheEntry[]) : [];
  }

  /** The list comes every minute, mostly as it was. The till waits until the disk has a new one, so only news are stored. */
  write(entries: CashierCacheEntry[]) {
    if (JSON.stringify(entries) === JSON.stringify(this.read())) return;
    writeJsonFile(this.path, entries, 0o600);
  }

  find(cashierId: string) {
    return this.read().find((entry) => entry.cashierId === cashierId) ?? null;
  }
}

/**
 * Replaces the stored list of workers by the backend's. Who is no longer in it can't sign in here any more. Answers
 * false if there is no new list: then the old one stays.
 */
export async function refreshCashierCache(service: CoreService) {
  const connection = backendConnectionOf(service.settingsStore.current);
  if (!connection) return false;
  try {
    const answer = await askBackend(connection, '/v1/tenant/cashiers');
    if (!answer.ok) return false;
    const body: unknown = await answer.json();
    if (!isRecord(body) || !Array.isArray(body.cashiers)) return false;
    // An empty list is a mistake of the server. With it nobody could open the till again.
    if (body.cashiers.length === 0 && service.cashierCache.read().length > 0) return false;
    service.cashierCache.write(body.cashiers.filter(isRecord).map(cashierFromBackend));
    return true;
  } catch {
    return false;
  }
}
