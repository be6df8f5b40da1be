import type { CommandBase } from './actor';
import type { EnvaseLine } from './containers';
import type { CartRemovalKind, CartRemovalLine } from './sales';
import type { PaymentMethodKind, ReconciliationMode } from './tenant-config';

export interface MethodAmount {
  methodCode: string;
  amount: number;
}

/** The shift of one till, from its opening to the count at its close. */
export interface CashSessionReadModel {
  tenantId: string;
  sessionId: string;
  terminalId: string;
  cashierId: string;
  openedAt: string;
  /** Cash in the drawer. */
  openedAmount: number;
  /** The opening balance of each payment method that has one in every shift; absent on older sessions. */
  openedAmounts?: MethodAmount[];
  status: 'open' | 'closed';
  closedAt?: string;
  /** Cash that the drawer should hold at the close. */
  expectedAmount?: number;
  countedAmount?: number;
  countedAmounts?: MethodAmount[];
  /** Positive: surplus; negative: shortage. */
  difference?: number;
  breakdown?: CashMethodBreakdown[];
  closedBy?: string;
  /** Its sales that were already voided at the close; absent on older sessions. */
  voidedSaleIds?: string[];
}

/** The money of one method in one session. */
export interface CashMethodBreakdown {
  methodCode: string;
  label: string;
  kind: PaymentMethodKind;
  reconciliationMode: ReconciliationMode;
  salesTotal: number;
  collectionsTotal: number;
  /** Paid to suppliers. */
  paymentsTotal: number;
  movementsTotal: number;
  openedAmount: number;
  expectedAmount: number;
  /** This and `difference` are set at the close, for methods with a balance in every shift. */
  countedAmount?: number;
  difference?: number;
}

/** Money into or out of the drawer that is neither sale, collection nor supplier payment. */
export interface CashMovement {
  tenantId: string;
  /** The id of the event that carries it. */
  movementId: string;
  sessionId: string;
  terminalId: string;
  type: 'in' | 'out';
  amount: number;
  reason: string;
  /** Absent: the till's own cash method. */
  methodCode?: string;
  reference?: string;
  /** Deposits on returnable containers. */
  concept?: 'envases';
  envase?: EnvaseLine;
  createdAt: string;
  createdBy: string;
}

export type CashLedgerKind = 'sale' | 'collection' | 'supplier_payment' | 'return' | 'cash_in' | 'cash_out';

/** One row of a session's ledger. */
export interface CashLedgerEntry {
  kind: CashLedgerKind;
  at: string;
  /** Negative on returns only. */
  amount: number;
  reference: string;
  methods?: { code: string; amount: number }[];
  by?: string;
  voided?: boolean;
  advance?: boolean;
  /** A return made at another till. It is listed, but its money didn't come from this drawer. */
  otherTill?: boolean;
  link?: { kind: 'venta' | 'adelanto' | 'cliente' | 'proveedor'; id: string; numero?: string };
  concept?: 'envases';
  envase?: EnvaseLine;
  /** A supplier payment that a supervisor has yet to review. */
  pendingApproval?: boolean;
}

/** How much money of one method there should be in a session. */
export interface ShiftBalanceRow {
  methodCode: string;
  openedAmount: number;
  salesTotal: number;
  collectionsTotal: number;
  movementsTotal: number;
  paymentsTotal: number;
  expectedAmount: number;
}

export interface CashierActivityRow {
  cashierId: string;
  salesCount: number;
  salesTotal: number;
  voidedCount: number;
  voidedTotal: number;
  otherCount: number;
  otherNet: number;
}

export interface OpenCashSessionCommand extends CommandBase {
  openingAmount: number;
  openingAmounts?: MethodAmount[];
}

/** A movement as the cash screen sends it. */
export interface CashMovementInput {
  type: 'in' | 'out';
  amount: number;
  reason: string;
  methodCode?: string;
  reference?: string;
  concept?: 'envases';
  envase?: EnvaseLine;
}

export interface AddCashMovementCommand extends CommandBase {
  sessionId: string;
  movement: CashMovementInput;
  /** A supervisor who confirmed with their PIN. */
  authorizedBy?: string;
}

export interface CloseCashSessionCommand extends CommandBase {
  sessionId: string;
  countedAmount: number;
  countedAmounts?: MethodAmount[];
}

/** Goods taken out of a cart, as the sale screen reports them. */
export interface RegistrarBorradoCommand extends CommandBase {
  locationId?: string;
  kind: CartRemovalKind;
  afterCobro: boolean;
  lines: CartRemovalLine[];
}

/** An open session as its supervisor sees it. */
export interface OpenCashSessionOverview {
  session: CashSessionReadModel;
  breakdown: CashMethodBreakdown[];
  salesCount: number;
  salesTotal: number;
  expectedCash: number;
  locationId?: string;
}

export interface VentasDelDia {
  metodos: { code: string; label: string }[];
  turnos: { session: CashSessionReadModel; porMetodo: MethodAmount[]; total: number; ventas: number }[];
  totales: MethodAmount[];
  total: number;
  /** What returns gave back. */
  devoluciones: number;
  /** The goods that customers took for store credit of an earlier return. No payment method has them in its total. */
  saldoUsado: number;
  netas: number;
}

export type ControlCounter =
  'borrados' | 'borradosTrasCobro' | 'vaciados' | 'anulaciones' | 'devEfectivo' | 'precioRebajado' | 'enEspera';

export type ControlDeCajaFila = {
  cashierId: string;
  ventas: number;
  vendido: number;
  ticket: number;
  /** Surplus and shortage of the sessions that the cashier closed. */
  caja: number;
  cajasCerradas: number;
} & Record<ControlCounter, { n: number; monto: number }>;

export interface ControlDeCajaHecho {
  cashierId: string;
  tipo: ControlCounter | 'caja';
  at: string;
  monto: number;
  ref?: { kind: 'venta' | 'devolucion'; id: string; numero?: string };
  detalle: string;
}

export interface ControlDeCajaReport {
  filas: ControlDeCajaFila[];
  hechos: ControlDeCajaHecho[];
  /** The counters in which a cashier is far above the others, as "<cashier id>:<counter>". */
  fueraDeLoComun: string[];
}
