import { computed, proxyRefs, ref, shallowRef } from 'vue';
import type { SaleReceipt } from '../../../../core/types/receipts';
import { useAction } from '../../../composables/useAction';
import { useCatalogue } from '../../../composables/useCatalogue';
import { useReload } from '../../../composables/useReload';
import { usePos } from '../../../stores/pos-store';
import {
  type Devuelto,
  devueltoDe,
  goesToDamaged,
  type LineaDevolvible,
  lineasDevolvibles,
  refusalOf,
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

  const { productsById } = useCatalogue();
  const isFinalSale = ({ sold }: LineaDevolvible) => productsById.value.get(sold.productId)?.returnable === false;
  const devuelto = computed(() => devueltoDe(lines.value.filter((line) => !isFinalSale(line))));
  const refund = useRefund(
    () => sale.value,
    () => devuelto.value,
  );

  const { error: loadError } = useReload(
    async () => {
      const receipt = await pos.getReceipt('venta', saleId);
      if (receipt?.kind !== 'venta') throw new Error('La venta no existe.');
      lines.value = lineasDevolvibles(receipt, await pos.listReturnableLines(saleId));
      sale.value = receipt;
      void refund.readDrawer();
    },
    { areas: [] },
  );

  async function submit() {
    const returned = sale.value;
    if (!returned) return;
    await run(async () => {
      const refusal = refusalOf(devuelto.value);
      if (refusal) throw new Error(refusal);
      const { refunds, fee: restockingFee } = refund;
      const answer = await pos.devolverVenta({
        saleId,
        reason: note.value.trim() || undefined,
        lines: devuelto.value.map(returnLineOf),
        refunds: refunds.length > 0 ? refunds : undefined,
        restockingFee,
      });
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

  return proxyRefs({ sale, lines, isFinalSale, devuelto, refund, note, busy, error, loadError, submit });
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
