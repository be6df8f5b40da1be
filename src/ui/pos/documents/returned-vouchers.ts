import type { SaleReadModel } from '../../../core/types/sales';
import { useMoney } from '../../composables/useMoney';
import { avisar } from '../../composables/usePrompt';
import type { usePos } from '../../stores/pos-store';

/**
 * Vouchers that paid a sale hold their money again once it is voided. Their owners may have thrown the codes away, or
 * never got to see them.
 */
export async function tellReturnedVouchers(pos: ReturnType<typeof usePos>, { payments }: SaleReadModel) {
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
