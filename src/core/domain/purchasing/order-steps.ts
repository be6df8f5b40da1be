import type { PurchaseOrderEvents } from '../../types/purchase-events';
import type { PurchaseOrderReadModel, PurchaseOrderStatus } from '../../types/purchase-orders';
import { totalsOf } from '../sales/sale-model';

/*
 * How each step changes a purchase order. The till that takes the step and those that hear of it use the same
 * functions. Only the command checks whether the step is allowed.
 */

type Told<Type extends keyof PurchaseOrderEvents> = Omit<PurchaseOrderEvents[Type], 'purchaseOrderId' | 'totals'>;

/**
 * Two tills may take different steps at the same time. Then the status with the higher number counts. So a cancelled
 * order stays cancelled even if somebody approves it, but not if goods came for it.
 */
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

/** An approved order stays as it was approved, even if an edit made at another till arrives later. */
export const afterOrderUpdated = (
  order: PurchaseOrderReadModel,
  { supplierId, supplierName, locationId, expectedDate, items }: Told<'PurchaseOrderUpdated'>,
) => (order.approvedAt ? order : withItems({ ...order, supplierId, supplierName, locationId, expectedDate }, items));

/** If the line is there already, the same step is being done again. The line then moves to the end. */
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
    // Older events don't carry what was approved.
    ...(supplierName !== undefined && { supplierId, supplierName, locationId, expectedDate }),
    status: furthest(order, 'approved'),
    approvedAt,
  };
};

export const afterOrderReceived = (
  order: PurchaseOrderReadModel,
  { status }: Pick<Told<'PurchaseOrderReceived'>, 'status'>,
): PurchaseOrderReadModel => ({ ...order, status: furthest(order, status) });

export const afterOrderCancelled = (order: PurchaseOrderReadModel): PurchaseOrderReadModel => ({
  ...order,
  status: furthest(order, 'cancelled'),
  calledOff: true,
});

/** Older orders have no `calledOff`, only the status. */
export const isCalledOff = ({ status, calledOff }: PurchaseOrderReadModel) => calledOff || status === 'cancelled';

/**
 * A cancelled order after its receptions have changed. `begun` means that some of its goods are here: a till that
 * hadn't heard of the cancellation received them. Then the order goes on.
 */
export const calledOffOrder = (order: PurchaseOrderReadModel, begun: boolean): PurchaseOrderReadModel =>
  PROGRESS[order.status] > PROGRESS.cancelled
    ? order
    : { ...order, status: begun ? 'approved' : 'cancelled', calledOff: true };

export const afterOrderClosedShort = (
  order: PurchaseOrderReadModel,
  { closedShort }: Told<'PurchaseOrderClosedShort'>,
): PurchaseOrderReadModel => ({ ...order, closedShort });
