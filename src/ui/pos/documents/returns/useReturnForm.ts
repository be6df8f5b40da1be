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

/** A return of one sale while it is being written. It is read once: what was typed never goes by itself. */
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
  // Whoever was told to open the till first comes back with everything still typed.
  useReload(refund.readDrawer, { areas: ['cash_session'] });

  const request = computed(() => {
    const { refunds, fee: restockingFee } = refund;
    const lines = devuelto.value.map(returnLineOf);
    return { lines, refunds: refunds.length > 0 ? refunds : undefined, restockingFee };
  });
  // A refusal speaks of what was sent. News from the core change none of it.
  watch(
    () => JSON.stringify(request.value),
    () => {
      error.value = '';
    },
  );

  /** Why it can't be registered yet, or nothing. */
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
