import type {
  AddCashMovementCommand,
  CashLedgerEntry,
  CashSessionReadModel,
  CloseCashSessionCommand,
  ControlDeCajaReport,
  OpenCashSessionCommand,
  OpenCashSessionOverview,
  RegistrarBorradoCommand,
  VentasDelDia,
} from '../cash';
import type { EnvasesEnLaCalleRow } from '../containers';
import type { AskedByScreen } from '../report-questions';
import type { PackingTable, Request } from './form';

/** The till: its shifts, the money that moves in them, and what a supervisor looks at. */
export interface CashOperations {
  /** The open shift of this terminal. */
  findOpenCashSession(): CashSessionReadModel | null;
  openCashSession(opening: Request<OpenCashSessionCommand>): CashSessionReadModel;
  addCashMovement(movement: Request<AddCashMovementCommand>): void;
  closeCashSession(count: Request<CloseCashSessionCommand>): CashSessionReadModel;
  getCashSessionLedger(sessionId: string): CashLedgerEntry[];
  /** Latest close first; with an id only that shift, if it is closed. */
  listClosedCashSessions(sessionId?: string): CashSessionReadModel[];
  listOpenCashSessions(): (OpenCashSessionOverview & { terminalName: string })[];
  /** `terminalNames` holds the name of each shift's terminal, by the terminal's id. */
  getVentasDelDia(period: { from: string; to: string }): VentasDelDia & { terminalNames: Record<string, string> };
  getControlDeCaja(period?: { from?: string; to?: string } & AskedByScreen): ControlDeCajaReport;
  getEnvasesEnLaCalle(): EnvasesEnLaCalleRow[];
  registrarBorradoCarrito(removal: Request<RegistrarBorradoCommand, 'locationId'>): void;
}

export const cashOperations: PackingTable<CashOperations> = {
  findOpenCashSession: 'none',
  openCashSession: 'given',
  addCashMovement: 'given',
  closeCashSession: 'given',
  getCashSessionLedger: 'given',
  listClosedCashSessions: 'given',
  listOpenCashSessions: 'none',
  getVentasDelDia: 'given',
  getControlDeCaja: 'given',
  getEnvasesEnLaCalle: 'none',
  registrarBorradoCarrito: 'given',
};
