import { proxyRefs, ref } from 'vue';
import { useAction } from '../../composables/useAction';
import { useCostDisplay } from '../../composables/useCostDisplay';
import { usePos } from '../../stores/pos-store';
import type { ReabLine, ReabStore } from './reab-store';
import type { SupplierOrder } from './supplier-orders';

/**
 * Turns one supplier's part of the cart into an approved purchase order. What fails half-way leaves an order without
 * approval; the next press goes on with that one, so that nothing is bought twice.
 */
export function useConfirmation(board: ReabStore, confirmed: (text: string) => void) {
  const pos = usePos();
  const { igvCredit } = useCostDisplay();
  const { busy, error, run } = useAction();
  /** The order being confirmed. */
  const key = ref('');

  async function orderBegun(ofKey: string) {
    const purchaseOrderId = board.purchaseOrderOf(ofKey);
    if (!purchaseOrderId) return undefined;
    const [order] = await pos.listPurchaseOrdersDetailed({ purchaseOrderIds: [purchaseOrderId] });
    return order?.status === 'cancelled' ? undefined : order;
  }

  async function newOrder({ key: ofKey, supplierId, supplierName }: SupplierOrder<ReabLine>) {
    const locationId = board.locationId || undefined;
    const { purchaseOrderId } = await pos.createPurchaseOrder({ supplierId, supplierName, locationId });
    await board.rememberPurchaseOrder(ofKey, purchaseOrderId);
    return purchaseOrderId;
  }

  const itemOf = ({ productId, sku, name, quantity, unitCost, taxRate, unitCode }: ReabLine) => ({
    ...{ productId, sku, name, quantity, unitCost, taxRate, unitCode },
    // Who gets no IGV back holds whole prices as costs.
    costIncludesTax: !igvCredit.value,
  });

  async function send(order: SupplierOrder<ReabLine>) {
    const begun = await orderBegun(order.key);
    const isDraft = begun?.status === 'draft';
    // Somebody else may have approved it meanwhile.
    const sent = new Set(isDraft ? [] : begun?.items.map(({ productId }) => productId));
    const left = order.lines.filter(({ productId }) => !sent.has(productId));
    if (left.length > 0) {
      // What is under way must be forgotten before the next order takes its place: that one may wait for approval too.
      for (const productId of sent) board.removeFromCart(productId);
      const purchaseOrderId = isDraft ? begun.purchaseOrderId : await newOrder(order);
      await pos.updatePurchaseOrder({ purchaseOrderId, items: left.map(itemOf) });
      await pos.approvePurchaseOrder(purchaseOrderId);
    }
    await board.discardOrder(order.key);
  }

  const confirm = (order: SupplierOrder<ReabLine>) =>
    run(async () => {
      const unpriced = order.lines.filter(({ unitCost }) => !(unitCost > 0)).map(({ name }) => name);
      if (unpriced.length > 0) {
        const names = unpriced.join(', ');
        throw new Error(
          `Falta el costo de: ${names}. Escribe el costo unitario en la línea para poder confirmar la orden.`,
        );
      }
      key.value = order.key;
      try {
        await send(order);
      } finally {
        key.value = '';
      }
      confirmed(`Orden de ${order.supplierName} confirmada (aprobada, lista para recibir).`);
    });

  return proxyRefs({ key, busy, error, confirm });
}
