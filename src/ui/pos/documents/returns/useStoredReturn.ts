import { computed, proxyRefs, ref, shallowRef } from 'vue';
import type { ReceiptFiscal } from '../../../../core/types/fiscal';
import type { SaleReturnListRow } from '../../../../core/types/sale-lists';
import { useReload } from '../../../composables/useReload';
import { usePos } from '../../../stores/pos-store';
import { fiscalPaperOf } from '../receipt/receipt-paper';
import type { ShownReturn } from './return-texts';

/**
 * A return as it is stored, beside what its tab knows already. Its electronic credit note, and the answers of SUNAT to
 * it, come later by synchronisation.
 */
export function useStoredReturn(given: () => ShownReturn, read: (row: SaleReturnListRow) => void) {
  const pos = usePos();
  const stored = shallowRef<SaleReturnListRow>();
  /** The comprobante of the returned sale; null: it has none, undefined: not read yet. */
  const original = shallowRef<ReceiptFiscal | null>();
  /** What the voucher of this return still holds. */
  const voucherBalance = ref<number>();

  /** Right after the registration only its number is known, which other tills give too: the sale tells whose it is. */
  async function readSale({ originalSaleId, documentNumber }: ShownReturn) {
    const sale = await pos.getReceipt('venta', originalSaleId);
    if (sale?.kind !== 'venta') return undefined;
    original.value = fiscalPaperOf(sale) ?? null;
    return sale.returns.find((made) => made.documentNumber === documentNumber)?.returnId;
  }

  async function load() {
    const known = stored.value ?? given();
    const found = await readSale(known).catch((failure) => {
      console.error('[DevolucionDoc] getReceipt:', failure);
      return undefined;
    });
    const returnId = known.returnId ?? found;
    const [row] = returnId ? await pos.listReturns(returnId) : [];
    if (!row) return;
    const { storeCreditVoucher: code } = row;
    voucherBalance.value = code ? await pos.getStoreCreditBalance(code).catch(() => undefined) : undefined;
    stored.value = row;
    read(row);
  }

  // A failure keeps what is shown.
  const { reload } = useReload(load, { areas: ['sale', 'sale_return'], everyShow: true });
  return proxyRefs({ shown: computed(() => stored.value ?? given()), stored, original, voucherBalance, reload });
}
