import { buildPurchaseOrderModel } from '../../domain/purchasing/purchase-orders';
import type { PurchaseOrderReadModel } from '../../types/purchase-orders';
import { observeNumber } from './numbers';
import { changes, type Projection, type Projector, type Shelf, wholeRecord } from './projection';
import { withAddedLine } from './purchase-lines';

const shelf: Shelf<PurchaseOrderReadModel> = {
  id: 'purchaseOrderId',
  find: (store, id) => store.getPurchaseOrderById(id),
  save: (store, order) => store.savePurchaseOrder(order),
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
  PurchaseOrderUpdated: changes(
    shelf,
    { supplierName: 'text', items: 'records', totals: 'record' },
    (known, { supplierId, supplierName, locationId, expectedDate, items, totals }) => ({
      ...known,
      supplierId,
      supplierName,
      locationId,
      expectedDate,
      items,
      totals,
    }),
  ),
  PurchaseOrderItemAdded: changes(shelf, { item: 'record' }, withAddedLine),
  PurchaseOrderApproved: changes(shelf, { approvedAt: 'text' }, (known, { approvedAt }) => ({
    ...known,
    status: 'approved' as const,
    approvedAt,
  })),
  PurchaseOrderReceived: changes(shelf, { status: 'text' }, (known, { status }) => ({
    ...known,
    status,
  })),
  PurchaseOrderCancelled: changes(shelf, {}, (known) => ({ ...known, status: 'cancelled' as const })),
  PurchaseOrderClosedShort: changes(shelf, { closedShort: 'record' }, (known, { closedShort }) => ({
    ...known,
    closedShort,
  })),
};
