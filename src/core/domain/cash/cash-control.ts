import type {
  CashSessionReadModel,
  ControlCounter,
  ControlDeCajaFila,
  ControlDeCajaHecho,
  ControlDeCajaReport,
} from '../../types/cash';
import type { SaleReturnReadModel } from '../../types/returns';
import type { CartRemoval, CartRemovalKind, SaleReadModel } from '../../types/sales';
import { type Period, within } from '../calendar';
import { refundsOf } from '../documents/sale-returns';
import { roundMoney } from '../rounding';
import { newestFirst } from '../text';

/** In the order in which they are reported. */
const COUNTERS: readonly ControlCounter[] = [
  'borrados',
  'borradosTrasCobro',
  'vaciados',
  'anulaciones',
  'devEfectivo',
  'precioRebajado',
  'enEspera',
];

export interface ControlDeCajaRecords extends Period {
  sales: readonly SaleReadModel[];
  returns: readonly SaleReturnReadModel[];
  sessions: readonly CashSessionReadModel[];
  removals: readonly CartRemoval[];
  isCash: (methodCode: string) => boolean;
}

/** One thing that a cashier did, and the counter of their row that it raises. */
type CountedFact = ControlDeCajaHecho & { tipo: ControlCounter };

/** What each cashier took out of sales in a period: goods, parts of the price, money. */
export function buildControlDeCaja(records: ControlDeCajaRecords): ControlDeCajaReport {
  const inPeriod = within(records);
  const rows = new Map<string, ControlDeCajaFila>();
  const hechos: ControlDeCajaHecho[] = [];

  const rowOf = (cashierId: string) => {
    const row = rows.get(cashierId) ?? emptyRow(cashierId);
    rows.set(cashierId, row);
    return row;
  };
  const count = (fact: CountedFact) => {
    const row = rowOf(fact.cashierId);
    const tallies = fact.tipo === 'borradosTrasCobro' ? [row.borrados, row.borradosTrasCobro] : [row[fact.tipo]];
    for (const tally of tallies) {
      tally.n += 1;
      tally.monto = roundMoney(tally.monto + fact.monto);
    }
    hechos.push(fact);
  };

  for (const sale of records.sales) {
    if (sale.status === 'paid' && inPeriod(sale.createdAt)) {
      const row = rowOf(sale.cashierId);
      row.ventas += 1;
      row.vendido = roundMoney(row.vendido + sale.totals.total);
    }
    saleFacts(sale, inPeriod).forEach(count);
  }
  for (const made of records.returns) {
    const fact = refundFact(made, records.isCash);
    if (fact.monto > 0 && inPeriod(fact.at)) count(fact);
  }
  for (const removal of records.removals) {
    if (inPeriod(removal.at)) count(removalFact(removal));
  }
  for (const { status, closedAt, closedBy, cashierId: openedBy, difference } of records.sessions) {
    if (status !== 'closed' || difference === undefined || !closedAt || !inPeriod(closedAt)) continue;
    const cashierId = closedBy || openedBy;
    const row = rowOf(cashierId);
    row.caja = roundMoney(row.caja + difference);
    row.cajasCerradas += 1;
    if (Math.abs(difference) < 0.01) continue;
    const detalle = difference > 0 ? 'Sobrante de caja' : 'Faltante de caja';
    hechos.push({ cashierId, tipo: 'caja', at: closedAt, monto: difference, detalle });
  }

  const filas = [...rows.values()].sort((one, other) => other.ventas - one.ventas);
  for (const row of filas) row.ticket = row.ventas > 0 ? roundMoney(row.vendido / row.ventas) : 0;
  return {
    filas,
    hechos: hechos.sort(newestFirst('at')),
    fueraDeLoComun: fueraDeLoComun(filas),
  };
}

function saleFacts(sale: SaleReadModel, inPeriod: ReturnType<typeof within>): CountedFact[] {
  const { saleId, documentNumber, cashierId, createdAt, items, totals, voided } = sale;
  const ref = { kind: 'venta' as const, id: saleId, ...(documentNumber && { numero: documentNumber }) };
  if (sale.status === 'voided') {
    if (!voided || !inPeriod(voided.at)) return [];
    const detalle = withReason(`Anuló ${documentNumber ?? 'una venta'}`, voided.reason);
    const { by, at } = voided;
    return [{ cashierId: by || cashierId, tipo: 'anulaciones', at, monto: totals.total, ref, detalle }];
  }
  if (!inPeriod(createdAt)) return [];
  if (sale.status === 'paid') {
    return items
      .filter(({ unitPrice, listUnitPrice = 0 }) => listUnitPrice - unitPrice > 0.0001)
      .map(({ name, quantity, unitPrice, listUnitPrice = 0 }) => ({
        cashierId,
        tipo: 'precioRebajado',
        at: createdAt,
        monto: roundMoney((listUnitPrice - unitPrice) * quantity),
        ref,
        detalle: `${name} ×${quantity}: ${listUnitPrice.toFixed(2)} → ${unitPrice.toFixed(2)}`,
      }));
  }
  // A layaway isn't paid yet either, but its customer has already paid a part.
  if (sale.payments.length > 0 || sale.advances?.length) return [];
  const detalle = `${items.length} producto(s) sin cobrar`;
  return [{ cashierId, tipo: 'enEspera', at: createdAt, monto: totals.total, ref, detalle }];
}

function refundFact(made: SaleReturnReadModel, isCash: ControlDeCajaRecords['isCash']): CountedFact {
  const cash = refundsOf(made).filter(({ methodCode }) => isCash(methodCode));
  return {
    cashierId: made.cashierId,
    tipo: 'devEfectivo',
    at: made.createdAt,
    monto: roundMoney(cash.reduce((sum, { amount }) => sum + amount, 0)),
    ref: { kind: 'devolucion', id: made.returnId, ...(made.documentNumber && { numero: made.documentNumber }) },
    detalle: withReason('Devolvió en efectivo', made.reason),
  };
}

const withReason = (fact: string, reason: string | undefined) => (reason ? `${fact} · ${reason}` : fact);

const REMOVALS: Record<CartRemovalKind, { wording: string; emptied: boolean }> = {
  line: { wording: 'Quitó', emptied: false },
  decrease: { wording: 'Bajó la cantidad', emptied: false },
  clear: { wording: 'Vació el carrito', emptied: true },
  tab_close: { wording: 'Cerró la venta con productos', emptied: true },
};

function removalFact({ cashierId, at, amount, kind, afterCobro, lines }: CartRemoval): CountedFact {
  const { wording, emptied } = REMOVALS[kind];
  const goods = lines.map(({ name, quantity }) => `${name} ×${quantity}`).join(', ');
  const detalle = `${wording}${emptied && afterCobro ? ' después de abrir el cobro' : ''}: ${goods}`;
  const tipo = emptied ? 'vaciados' : afterCobro ? 'borradosTrasCobro' : 'borrados';
  return { cashierId, tipo, at, monto: amount, detalle };
}

export const isRemovalKind = (kind: string): kind is CartRemovalKind => Object.hasOwn(REMOVALS, kind);

const emptyRow = (cashierId: string): ControlDeCajaFila => ({
  cashierId,
  ventas: 0,
  vendido: 0,
  ticket: 0,
  borrados: { n: 0, monto: 0 },
  borradosTrasCobro: { n: 0, monto: 0 },
  vaciados: { n: 0, monto: 0 },
  anulaciones: { n: 0, monto: 0 },
  devEfectivo: { n: 0, monto: 0 },
  precioRebajado: { n: 0, monto: 0 },
  enEspera: { n: 0, monto: 0 },
  caja: 0,
  cajasCerradas: 0,
});

/**
 * "<cashier>:<counter>" for each cashier who did something at least three times, and at least twice as often per sale
 * as the other cashiers together.
 */
export function fueraDeLoComun(filas: readonly ControlDeCajaFila[]): string[] {
  return COUNTERS.flatMap((counter) =>
    filas
      .filter((row) => {
        const others = filas.filter((other) => other !== row && other.ventas > 0);
        const othersSales = others.reduce((sum, { ventas }) => sum + ventas, 0);
        const othersCount = others.reduce((sum, other) => sum + other[counter].n, 0);
        const { n } = row[counter];
        return others.length > 0 && n >= 3 && n * othersSales >= 2 * othersCount * Math.max(1, row.ventas);
      })
      .map(({ cashierId }) => `${cashierId}:${counter}`),
  );
}
