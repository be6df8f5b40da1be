import { refundsOfShift, repartirReembolso } from '../../../core/domain/documents/refund-split';
import { sumMoney } from '../../../core/domain/rounding';
import { paymentParts } from '../../../core/domain/sales/sale-model';
import type { SaleReadModel } from '../../../core/types/sales';
import { paymentLook } from '../../composables/payment-looks';
import { useMoney } from '../../composables/useMoney';
import { avisar } from '../../composables/usePrompt';
import type { usePos } from '../../stores/pos-store';

type Pos = ReturnType<typeof usePos>;

/** Tells whoever voided a sale what is left to do with its vouchers and its money. */
export async function tellAfterVoiding(pos: Pos, { payments }: SaleReadModel) {
  await tellReturnedVouchers(pos, payments);
  await tellMoneyOfClosedShifts(pos, payments);
}

/** The vouchers can be spent again. The customer may have thrown them away or never seen them. */
async function tellReturnedVouchers(pos: Pos, payments: SaleReadModel['payments']) {
  const codes = [...new Set(payments.flatMap(({ storeCreditVoucher }) => storeCreditVoucher ?? []))];
  if (codes.length === 0) return;
  const { format } = useMoney();
  const balances = await Promise.all(codes.map((code) => pos.getStoreCreditBalance(code).catch(() => 0)));
  await avisar({
    title: 'Devuelve el vale a su dueño',
    message: 'La venta se pagó con saldo a favor, que vuelve a estar disponible. Anota el código para el cliente.',
    items: codes.map((code, index) => ({ texto: `Vale ${code} · ${format(balances[index])}` })),
  });
}

/**
 * The figures of a closed shift don't change any more. When a customer gives up a layaway and gets last week's advance
 * back, the money leaves today's drawer. Only a withdrawal tells the till of it.
 */
async function tellMoneyOfClosedShifts(pos: Pos, payments: SaleReadModel['payments']) {
  const shifts = new Set(payments.flatMap(({ sessionId }) => sessionId ?? []));
  const closed = (await Promise.all([...shifts].map((id) => pos.listClosedCashSessions(id).catch(() => [])))).flat();
  const parts = payments
    .filter((payment) => closed.some(({ sessionId }) => sessionId === payment.sessionId))
    .flatMap((payment) => paymentParts(payment));
  const byMethod = repartirReembolso(parts, sumMoney(parts.map(({ amount }) => amount)));
  const money = refundsOfShift(byMethod, pos.paymentMethods);
  if (money.length === 0) return;
  const { format } = useMoney();
  await avisar({
    title: 'Anota el dinero que devuelvas',
    message:
      'La venta se cobró en un turno que ya se cerró. Si devuelves el dinero ahora, regístralo como «Retiro» en «Caja», «Movimientos»: si no, faltará en el arqueo.',
    items: money.map(({ methodCode, amount }) => ({
      texto: `${paymentLook(pos.paymentMethods, methodCode).label} · ${format(amount)}`,
    })),
  });
}
