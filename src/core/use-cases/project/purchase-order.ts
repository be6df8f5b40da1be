import {
  afterOrderApproved,
  afterOrderCancelled,
  afterOrderClosedShort,
  afterOrderLineAdded,
  afterOrderReceived,
  afterOrderUpdated,
} from '../../domain/purchasing/order-steps';
import { buildPurchaseOrderModel } from '../../domain/purchasing/purchase-orders';
import type { PurchaseOrderReadModel } from '../../types/purchase-orders';
import { saveOrder } from '../purchasing/reception-ties';
import { observeNumber } from './numbers';
import { changes, type Projection, type Projector, type Shelf, wholeRecord } from './projection';
import { pricedLine } from './purchase-lines';

const shelf: Shelf<PurchaseOrderReadModel> = {
  id: 'purchaseOrderId',
  find: (store, id) => store.getPurchaseOrderById(id),
  save: saveOrder,
};

const created: Projector = async (store, event) => {
  const order = wholeRecord<PurchaseOrderReadModel>(
    event.payload,
    { purchaseOrderId: 'text', supplierName: 'text', internalNumber: 'text' },
    event,
  );
  const { tenantId, actorId: createdBy, terminalId, deviceTs: createdAt } = event;
  await observeNumber(store, tenantId, 'purchase_order', order.internalNumber);
  if (await store.getPurchaseOrderById(order.purchaseOrderId)) return false;
  await store.savePurchaseOrder(buildPurchaseOrderModel({ ...order, createdBy, terminalId, createdAt }));
  return true;
};

export const purchaseOrder: Projection<'purchase_order'> = {
  PurchaseOrderCreated: created,
  PurchaseOrderUpdated: changes(shelf, { supplierName: 'text', items: 'records' }, afterOrderUpdated),
  PurchaseOrderItemAdded: changes(shelf, { item: 'record' }, (order, { item }) =>
    afterOrderLineAdded(order, { item: pricedLine(item) }),
  ),
  PurchaseOrderApproved: changes(shelf, { approvedAt: 'text' }, afterOrderApproved),
  PurchaseOrderReceived: changes(shelf, { status: 'text' }, afterOrderReceived),
  PurchaseOrderCancelled: changes(shelf, {}, afterOrderCancelled),
  PurchaseOrderClosedShort: changes(shelf, { closedShort: 'record' }, afterOrderClosedShort),
};
