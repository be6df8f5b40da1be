import type { PermissionKey, RoleCode } from '../actor';
import type { WorkSessionRow } from '../attendance';
import type { Horario } from '../schedules';
import type { CashierAdminRow, CreateCashierRequest } from '../workers';
import type { PackingTable } from './form';

/** The company's workers, whom its backend holds, and their attendance. */
export interface WorkersOperations {
  /** Null without a connection to a backend. */
  listCashiers(): CashierAdminRow[] | null;
  /** The workers that the terminal knows. It answers without asking the backend. */
  listKnownCashiers(): CashierAdminRow[];
  createCashier(worker: CreateCashierRequest): CashierAdminRow;
  setCashierRole(cashierId: string, role: RoleCode): void;
  /** Null: the worker goes without one. */
  setCashierEmail(cashierId: string, email: string | null): void;
  setCashierLocations(cashierId: string, locationIds: string[]): void;
  setCashierPermissions(cashierId: string, permissions: PermissionKey[]): void;
  setCashierPriceLimit(cashierId: string, maxDiscountPct: number | null): void;
  setCashierHorario(cashierId: string, horario: Horario): void;
  /** "HH:MM" of today, or null to withdraw the extension. */
  habilitarCashierHoy(cashierId: string, hasta: string | null): void;
  setCashierPin(cashierId: string, pin: string): void;
  resetCashierPassword(cashierId: string, password: string): void;
  changeMyPin(currentPin: string, newPin: string): void;
  listWorkSessions(): WorkSessionRow[];
}

export const workersOperations: PackingTable<WorkersOperations> = {
  listCashiers: 'none',
  listKnownCashiers: 'none',
  createCashier: 'given',
  setCashierRole: ['cashierId', 'role'],
  setCashierEmail: ['cashierId', 'email'],
  setCashierLocations: ['cashierId', 'locationIds'],
  setCashierPermissions: ['cashierId', 'permissions'],
  setCashierPriceLimit: ['cashierId', 'maxDiscountPct'],
  setCashierHorario: ['cashierId', 'horario'],
  habilitarCashierHoy: ['cashierId', 'hasta'],
  setCashierPin: ['cashierId', 'pin'],
  resetCashierPassword: ['cashierId', 'password'],
  changeMyPin: ['currentPin', 'newPin'],
  listWorkSessions: 'none',
};
