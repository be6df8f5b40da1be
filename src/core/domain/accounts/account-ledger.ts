import type { CustomerCharge, CustomerPayment, CustomerStatement, StoreCreditMovement } from '../../types/customers';
import type { SupplierStatement } from '../../types/payables';
import { shopDayOf } from '../calendar';
import { roundMoney, sumMoney } from '../rounding';
import { compareText } from '../text';
import { detractionDeposits } from './supplier-debt';

/**
 * An entry of an account. `cargo` raises what is owed, `abono` lowers it. An entry with neither is only for
 * information.
 */
export interface MovimientoLibro<Ref = unknown> {
  at: string;
  /** Within one day, lower numbers come first. */
  orden: number;
  cargo?: number;
  abono?: number;
  ref: Ref;
}

export type AsientoDelLibro<Ref> = MovimientoLibro<Ref> & { saldo: number; informativa: boolean };

export type MovimientoCliente = AsientoDelLibro<
  | { tipo: 'venta'; charge: CustomerCharge }
  | { tipo: 'saldo-favor'; movimiento: StoreCreditMovement }
  | { tipo: 'cobro'; payment: CustomerPayment }
>;

export type MovimientoProveedor = AsientoDelLibro<
  | { tipo: 'factura'; charge: SupplierStatement['charges'][number] }
  | { tipo: 'nota'; note: SupplierStatement['creditNotes'][number] }
  | { tipo: 'pago'; payment: SupplierStatement['payments'][number] }
  | { tipo: 'anticipo'; advance: SupplierStatement['settledAdvances'][number] }
>;

/** The entries day by day, as the shop's clocks count them, with the balance after each. */
export function armarLibro<Ref>(entries: readonly MovimientoLibro<Ref>[], timeZone?: string): AsientoDelLibro<Ref>[] {
  let saldo = 0;
  return entries
    .map((entry) => ({ entry, day: shopDayOf(entry.at, timeZone) }))
    .sort(
      (one, other) =>
        compareText(one.day, other.day) ||
        one.entry.orden - other.entry.orden ||
        compareText(one.entry.at, other.entry.at),
    )
    .map(({ entry }) => {
      const { cargo = 0, abono = 0 } = entry;
      saldo = roundMoney(saldo + cargo - abono);
      return { ...entry, saldo, informativa: !cargo && !abono };
    });
}

export const libroDelCliente = (
  { charges, payments }: CustomerStatement,
  storeCredit: readonly StoreCreditMovement[] = [],
  timeZone?: string,
): MovimientoCliente[] =>
  armarLibro<MovimientoCliente['ref']>(
    [
      ...charges.map((charge) => ({
        at: charge.date,
        orden: 0,
        cargo: charge.amount,
        ref: { tipo: 'venta' as const, charge },
      })),
      ...storeCredit.map((movimiento) => ({
        at: movimiento.createdAt,
        orden: 0,
        ref: { tipo: 'saldo-favor' as const, movimiento },
      })),
      ...payments.map((payment) => ({
        at: payment.createdAt,
        orden: 0,
        abono: payment.amount,
        ref: { tipo: 'cobro' as const, payment },
      })),
    ],
    timeZone,
  );

/** A day's invoices come before its payments, notes and advances. */
export const libroDelProveedor = (statement: SupplierStatement, timeZone?: string): MovimientoProveedor[] => {
  const { charges, creditNotes, payments, settledAdvances } = statement;
  const deposited = detractionDeposits(sumMoney(charges.map(({ detraction }) => detraction)), payments);
  return armarLibro<MovimientoProveedor['ref']>(
    [
      ...charges.map((charge) => ({
        at: charge.date,
        orden: 0,
        cargo: charge.amount,
        ref: { tipo: 'factura' as const, charge },
      })),
      ...creditNotes.map((note) => ({ at: note.at, orden: 1, ref: { tipo: 'nota' as const, note } })),
      ...payments.map((payment) => ({
        at: payment.createdAt,
        orden: 1,
        abono: roundMoney(payment.amount - (deposited.get(payment.paymentId) ?? 0)),
        ref: { tipo: 'pago' as const, payment },
      })),
      ...settledAdvances.map((advance) => ({
        at: advance.payment.createdAt,
        orden: 1,
        ref: { tipo: 'anticipo' as const, advance },
      })),
    ],
    timeZone,
  );
};
