import type { PurchaseOrderEvents } from '../../types/purchase-events';
import type { PurchaseOrderReadModel, PurchaseOrderStatus } from '../../types/purchase-orders';
import { totalsOf } from '../sales/sale-model';

/*
 * What each step makes of a purchase order, for the till that takes it and for those that hear of it: as with
 * receptions, whether it is allowed, its command has asked.
 */

type Told<Type extends keyof PurchaseOrderEvents> = Omit<PurchaseOrderEvents[Type], 'purchaseOrderId' | 'totals'>;

/** An order called off stays so, whoever approves it meanwhile; goods that came for it weigh more. */
const PROGRESS: Readonly<Record<PurchaseOrderStatus, number>> = {
  draft: 0,
  approved: 1,
  cancelled: 2,
  partially_received: 3,
  received: 4,
};

const furthest = ({ status }: Pick<PurchaseOrderReadModel, 'status'>, next: PurchaseOrderStatus) =>
  PROGRESS[next] > PROGRESS[status] ? next : status;

const withItems = (order: PurchaseOrderReadModel, items: PurchaseOrderReadModel['items']): PurchaseOrderReadModel => ({
  ...order,
  items,
  totals: totalsOf(items),
});

/** Once approved, an order is what was approved. */
export const afterOrderUpdated = (
  order: PurchaseOrderReadModel,
  { supplierId, supplierName, locationId, expectedDate, items }: Told<'PurchaseOrderUpdated'>,
) => (order.approvedAt ? order : withItems({ ...order, supplierId, supplierName, locationId, expectedDate }, items));

/** A line that is there already was added before: it comes last again. */
export const afterOrderLineAdded = (order: PurchaseOrderReadModel, { item }: Told<'PurchaseOrderItemAdded'>) =>
  order.approvedAt
    ? order
    : withItems(order, [...order.items.filter(({ lineId }) => !lineId || lineId !== item.lineId), item]);

export const afterOrderApproved = (
  order: PurchaseOrderReadModel,
  { approvedAt, items, supplierName, ...header }: Told<'PurchaseOrderApproved'>,
): PurchaseOrderReadModel => {
  const { supplierId, locationId, expectedDate } = header;
  return {
    ...withItems(order, items ?? order.items),
    // Events of earlier versions don't tell what was approved.
    ...(supplierName !== undefined && { supplierId, supplierName, locationId, expectedDate }),
    status: furthest(order, 'approved'),
    approvedAt,
  };
};

export const afterOrderReceived = (
  order: PurchaseOrderReadModel,
  { status }: Pick<Told<'PurchaseOrderReceived'>, 'status'>,
): PurchaseOrderReadModel => ({ ...order, status: furthest(order, status) });

/** `arrived`: some of its goods are here, as another till tells that hadn't heard of the end of the order. */
export const afterOrderCancelled = (order: PurchaseOrderReadModel, arrived: boolean): PurchaseOrderReadModel =>
  arrived ? afterGoodsArrived(order) : { ...order, status: furthest(order, 'cancelled') };

export const afterGoodsArrived = (order: PurchaseOrderReadModel): PurchaseOrderReadModel =>
  order.status === 'cancelled' ? { ...order, status: 'approved' } : order;

export const afterOrderClosedShort = (
  order: PurchaseOrderReadModel,
  { closedShort }: Told<'PurchaseOrderClosedShort'>,
): PurchaseOrderReadModel => ({ ...order, closedShort });
