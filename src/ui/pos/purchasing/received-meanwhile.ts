import { unitLabel } from '../../../core/domain/catalogue/unit-catalog';
import { computeOrderPending } from '../../../core/domain/purchasing/purchase-orders';
import { arrivalOf } from '../../../core/domain/purchasing/purchases';
import { sumBy } from '../../../core/domain/quantity-map';
import { roundQuantity } from '../../../core/domain/rounding';
import type { OrderPending } from '../../../core/types/purchase-orders';
import type { PurchaseReadModel } from '../../../core/types/purchases';
import { unitsOf } from '../../composables/entered-units';
import { confirmar } from '../../composables/usePrompt';
import type { IncomingLine } from './incoming-lines';
import { type OrderReads, readOrder } from './orders/orders-under-way';

/*
 * Two people can have the goods of one order before them, in two tabs or at two tills: what the first one receives must
 * not come in again with the second one's lines.
 */

/** What an order still expected when somebody began that draft. */
export async function expectedAtBegin(pos: OrderReads, { purchaseOrderId = '', createdAt }: PurchaseReadModel) {
  const found = purchaseOrderId ? await readOrder(pos, purchaseOrderId) : undefined;
  if (!found) return undefined;
  const before = found.receipts.filter((receipt) => arrivalOf(receipt) <= createdAt);
  return computeOrderPending(found.order, before);
}

/** Goods of which some came since, and of which these lines are more than is still expected. In base units. */
function receivedMeanwhile(before: OrderPending, now: OrderPending, lines: readonly IncomingLine[]) {
  const sum = ({ lines: ordered }: OrderPending, field: 'received' | 'pending') =>
    sumBy(
      ordered,
      ({ productId }) => productId,
      (line) => line[field],
    );
  const [cameBefore, cameByNow, missing] = [sum(before, 'received'), sum(now, 'received'), sum(now, 'pending')];
  const entering = sumBy(lines, ({ productId }) => productId, unitsOf);
  return [...entering].flatMap(([productId, quantity]) => {
    const line = lines.find((one) => one.productId === productId);
    const expected = missing.get(productId) ?? 0;
    const isNews = (cameByNow.get(productId) ?? 0) > (cameBefore.get(productId) ?? 0);
    return line && isNews && roundQuantity(quantity - expected) > 0 ? [{ line, quantity, expected }] : [];
  });
}

/** Looks at the order again before its goods are saved; where they seem to be here already, the worker decides. */
export async function mayComeIn(pos: OrderReads, before: OrderPending, lines: readonly IncomingLine[]) {
  const found = await readOrder(pos, before.purchaseOrderId);
  const twice = found ? receivedMeanwhile(before, found.pending, lines) : [];
  if (twice.length === 0) return true;
  return confirmar({
    title: 'Ya entró mercadería de esta orden',
    message: 'Se recibió mientras anotabas. Con estas líneas entraría más de lo que falta:',
    items: twice.map(({ line, quantity, expected }) => ({
      texto: `${line.name}: aquí ${roundQuantity(quantity)} ${unitLabel(line.baseUnitCode)} · falta ${roundQuantity(expected)}`,
    })),
    footer: '¿Es otra entrega, o la misma que ya se recibió?',
    confirmLabel: 'Seguir igual',
    cancelLabel: 'Revisar',
  });
}
