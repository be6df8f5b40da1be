/** The role of a worker, from the lowest to the highest. Each role may do all that the ones before it may. */
export type RoleCode = 'stocker' | 'cashier' | 'supervisor' | 'admin';

/** Single rights that a worker may hold on top of the role. */
export type PermissionKey =
  'sell' | 'receive_goods' | 'see_purchase_cost' | 'override_price' | 'pay_supplier' | 'restock_store';

/** Who issues a command. */
export interface Actor {
  tenantId: string;
  userId: string;
  role: RoleCode;
  permissions?: PermissionKey[];
  /** The highest discount, in percent, that this worker may give without a supervisor. */
  maxDiscountPct?: number;
  /** Absent or empty: every location. */
  locationIds?: string[];
}

/** What every command carries beside its own fields. */
export interface CommandBase {
  actor: Actor;
  terminalId: string;
  /** With it the command takes effect once, however often it arrives. */
  operationId?: string;
  requestSchemaVersion?: string;
}
