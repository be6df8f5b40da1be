import type { CashSessionReadModel, VentasDelDia } from '../../types/cash';
import type { SaleReturnReadModel } from '../../types/returns';
import type { PaymentMethod } from '../../types/tenant-config';
import { refundsOf } from '../documents/sale-returns';
import { STORE_CREDIT_METHOD } from '../documents/store-credit';
import { roundMoney, sumMoney } from '../rounding';

/**
 * Adds up the shifts of a day. `returns` are the day's; `paidByCredit`: what the shifts' sales took in store credit, by
 * their id. A customer who brings back goods of 10 and takes others for the credit has bought as much as before, so the
 * net sales count both.
 */
export function summarizeVentasDelDia(
  turnos: VentasDelDia['turnos'],
  methods: readonly PaymentMethod[],
  returns: readonly SaleReturnReadModel[],
  paidByCredit: ReadonlyMap<string, number>,
): VentasDelDia {
  const sums = new Map<string, number>();
  for (const { methodCode, amount } of turnos.flatMap(({ porMetodo }) => porMetodo)) {
    sums.set(methodCode, roundMoney((sums.get(methodCode) ?? 0) + amount));
  }
  const labelled = methods.filter(({ code }) => sums.has(code)).map(({ code, label }) => ({ code, label }));
  const removed = [...sums.keys()].filter((code) => !labelled.some((method) => method.code === code));
  const metodos = [...labelled, ...removed.map((code) => ({ code, label: labelAtClose(code, turnos) }))];

  const total = sumMoney(turnos.map((turno) => turno.total));
  const spentAtOnce = sumMoney(returns.map((made) => creditSpentAtOnce(made, paidByCredit)));
  const refunded = sumMoney(returns.flatMap(refundsOf).map(({ amount }) => amount));
  const devoluciones = roundMoney(refunded - spentAtOnce);
  const saldoUsado = roundMoney(sumMoney([...paidByCredit.values()]) - spentAtOnce);
  return {
    metodos,
    turnos,
    totales: metodos.map(({ code }) => ({ methodCode: code, amount: sums.get(code) ?? 0 })),
    total,
    devoluciones,
    saldoUsado,
    netas: roundMoney(total - devoluciones + saldoUsado),
  };
}

/** When a sale is corrected, the credit for the old sale pays the new one at once: that part never left the shop. */
function creditSpentAtOnce(made: SaleReturnReadModel, paidByCredit: ReadonlyMap<string, number>) {
  const kept = refundsOf(made).find(({ methodCode }) => methodCode === STORE_CREDIT_METHOD)?.amount ?? 0;
  return made.aplicadoAVenta ? Math.min(kept, paidByCredit.get(made.aplicadoAVenta) ?? 0) : 0;
}

/** A method that the shop no longer has keeps the name it had when its shift closed. */
const labelAtClose = (code: string, turnos: readonly { session: CashSessionReadModel }[]) =>
  turnos.flatMap(({ session }) => session.breakdown ?? []).find(({ methodCode }) => methodCode === code)?.label ?? code;
