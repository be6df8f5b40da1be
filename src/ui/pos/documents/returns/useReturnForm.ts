import { computed, proxyRefs, ref, shallowRef, watch } from 'vue';
import { NO_SHIFT_TO_REFUND_FROM } from '../../../../core/domain/documents/refund-split';
import { tooLateToReturn, tooMuchToReturn } from '../../../../core/domain/documents/sale-returns';
import type { SaleReceipt } from '../../../../core/types/receipts';
import { useAction } from '../../../composables/useAction';
import { useCatalogue } from '../../../composables/useCatalogue';
import { useMoney } from '../../../composables/useMoney';
import { useReload } from '../../../composables/useReload';
import { useTenantConfig } from '../../../composables/useTenantConfig';
import { useIsAdmin } from '../../../composables/useWorkerRights';
import { usePos } from '../../../stores/pos-store';
import {
  type Devuelto,
  goesToDamaged,
  type LineaDevolvible,
  refusalOf,
  returnableLines,
  returnedPartOf,
  returnLineOf,
} from './return-portions';
import type { ShownReturn } from './return-texts';
import { useRefund } from './useRefund';

/** The form for a return from one sale. The sale is read only once, so that nothing typed disappears by itself. */
export function useReturnForm(saleId: string, registered: (made: ShownReturn) => void) {
  const pos = usePos();
  const sale = shallowRef<SaleReceipt>();
  const lines = ref<LineaDevolvible[]>([]);
  const note = ref('');
  const { busy, error, run } = useAction();
  const { format } = useMoney();
  const { config } = useTenantConfig();
  const isAdmin = useIsAdmin();

  const { productsById } = useCatalogue();
  const isFinalSale = ({ sold }: LineaDevolvible) => productsById.value.get(sold.productId)?.returnable === false;
  const devuelto = computed(() => returnedPartOf(lines.value.filter((line) => !isFinalSale(line))));
  const refund = useRefund(
    () => sale.value,
    () => devuelto.value,
  );

  const { error: loadError } = useReload(
    async () => {
      const receipt = await pos.getReceipt('venta', saleId);
      if (receipt?.kind !== 'venta') throw new Error('La venta no existe.');
      await refund.readDebt(receipt);
      lines.value = returnableLines(receipt, await pos.listReturnableLines(saleId));
      sale.value = receipt;
    },
    { areas: [] },
  );
  // The worker may have to open the till first. When they come back, the form knows that, and everything typed is still
  // there.
  useReload(refund.readDrawer, { areas: ['cash_session'] });

  const request = computed(() => {
    const { refunds, fee: restockingFee } = refund;
    const lines = devuelto.value.map(returnLineOf);
    return { lines, refunds: refunds.length > 0 ? refunds : undefined, restockingFee };
  });
  // The message of a refusal is about the request that was sent. It stays until the request changes, whatever news come
  // from the core.
  watch(
    () => JSON.stringify(request.value),
    () => {
      error.value = '';
    },
  );

  /** Why the return can't be registered yet; empty if it can. */
  const missing = computed(() => {
    const tooLate = sale.value && tooLateToReturn(sale.value.date, Date.now(), config.value);
    if (tooLate && !isAdmin.value) return tooLate;
    if (devuelto.value.length === 0) return 'Indica cuántas unidades se devuelven para calcular el crédito.';
    const { credit, surplus } = refund;
    if (credit === 0) return 'Lo elegido no costó nada: no hay crédito que devolver.';
    if (surplus > 0) return `El reembolso pasa del crédito: sobran ${format(surplus)}.`;
    if (surplus < 0) return `Falta decir cómo se reembolsan ${format(-surplus)}.`;
    const tooMuch = tooMuchToReturn(credit, config.value);
    if (tooMuch && !isAdmin.value) return tooMuch;
    return refund.lacksShift ? NO_SHIFT_TO_REFUND_FROM : '';
  });

  async function submit() {
    const returned = sale.value;
    if (!returned) return;
    await run(async () => {
      const refusal = refusalOf(devuelto.value);
      if (refusal) throw new Error(refusal);
      const { refunds, fee: restockingFee } = refund;
      const answer = await pos.devolverVenta({ ...request.value, saleId, reason: note.value.trim() || undefined });
      registered({
        ...answer,
        originalSaleId: saleId,
        saleNumber: returned.number,
        customerName: returned.customerName,
        customerDoc: returned.customerDoc,
        date: new Date().toISOString(),
        total: refund.credit,
        restockingFee,
        refunds,
        items: devuelto.value.map(returnedItem),
      });
    });
  }

  return proxyRefs({ sale, lines, isFinalSale, devuelto, refund, note, missing, busy, error, loadError, submit });
}

function returnedItem({ line, porcion, quantity, credit }: Devuelto): ShownReturn['items'][number] {
  const { name, unitCode } = line.sold;
  const lot = porcion.lot === undefined ? undefined : line.lotes[porcion.lot];
  const goods = porcion.serials.length > 0 ? { serialNumbers: [...porcion.serials] } : lot;
  return {
    name,
    unitCode,
    quantity,
    credit,
    reasonCode: porcion.reasonCode,
    damaged: goesToDamaged(porcion),
    ...(goods && { capas: [{ quantity, ...goods }] }),
  };
}
