import type { PermissionKey, RoleCode } from './actor';
import type { Horario } from './schedules';

/** One worker as the administration screens see it; the company's backend holds them. */
export interface CashierAdminRow {
  cashierId: string;
  name: string;
  email: string | null;
  role: RoleCode;
  active: boolean;
  /** Empty: every location. */
  locationIds: string[];
  permissions: PermissionKey[];
  /** Null: the company's general policy applies. */
  maxDiscountPct: number | null;
  horario?: Horario;
  /** Until when today's schedule was extended, and by whom. */
  habilitadoHasta?: string | null;
  habilitadoPor?: string | null;
  /**
   * The business's only worker, who has no PIN yet. Without one nobody could ever start a shift, so anybody may set it.
   */
  awaitsFirstPin?: true;
}

export interface CreateCashierRequest {
  name: string;
  role: RoleCode;
  email?: string | null;
  pin?: string | null;
  password?: string | null;
}

/** Who may give consent with a PIN on this terminal. */
export interface Authorizer {
  cashierId: string;
  name: string;
  role: RoleCode;
}

/** The worker whose cash session is still open on this terminal. */
export interface CashTakeover {
  cashierId: string;
  name: string;
}

export interface SignInResult {
  userId: string;
  name: string;
  role: RoleCode;
  /** Only when somebody else's till is open on this terminal. */
  takingOverCash?: CashTakeover;
}
