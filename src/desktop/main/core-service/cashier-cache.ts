import { join } from 'node:path';
import { isRecord } from '../../../core/domain/kinds';
import { isRoleCode } from '../../../core/domain/roles';
import type { PermissionKey, RoleCode } from '../../../core/types/actor';
import { askBackend } from './backend';
import type { CoreService } from './core-service';
import { readJsonFile, writeJsonFile } from './json-file';
import { backendConnectionOf } from './terminal-settings';

/** A worker as this terminal knows them, so that a PIN is checked without asking anybody. */
export interface CashierCacheEntry {
  cashierId: string;
  name: string;
  role: RoleCode;
  active: boolean;
  /** Null: no PIN yet. */
  pinHash: string | null;
  locationIds: string[];
  permissions: PermissionKey[];
  maxDiscountPct: number | null;
}

export const canSignIn = ({ active, pinHash }: CashierCacheEntry) => active && Boolean(pinHash);

/** The backend's record of a worker, in the cashier list as in the answer to a sign-in. */
export function cashierFromBackend(record: Record<string, unknown>): CashierCacheEntry {
  return {
    cashierId: String(record.cashier_id),
    name: String(record.name),
    // A role that this version doesn't know reaches nothing.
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

  write(entries: CashierCacheEntry[]) {
    writeJsonFile(this.path, entries, 0o600);
  }

  find(cashierId: string) {
    return this.read().find((entry) => entry.cashierId === cashierId) ?? null;
  }
}

/** The whole list at once: who is no longer in it can't sign in here any more. False: the old list stays in force. */
export async function refreshCashierCache(service: CoreService) {
  const connection = backendConnectionOf(service.settingsStore.current);
  if (!connection) return false;
  try {
    const answer = await askBackend(connection, '/v1/tenant/cashiers');
    if (!answer.ok) return false;
    const body: unknown = await answer.json();
    if (!isRecord(body) || !Array.isArray(body.cashiers)) return false;
    // An empty one tells of a server in trouble: nobody could open the till again.
    if (body.cashiers.length === 0 && service.cashierCache.read().length > 0) return false;
    service.cashierCache.write(body.cashiers.filter(isRecord).map(cashierFromBackend));
    return true;
  } catch {
    return false;
  }
}
