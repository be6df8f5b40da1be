import { buildPurchaseOrderModel } from '../../domain/purchasing/purchase-orders';
import type { PurchaseOrderLine, PurchaseOrderReadModel } from '../../types/purchase-orders';
import { observeNumber } from './numbers';
import { changes, type Expected, type Projection, type Projector, type Shelf, wholeRecord } from './projection';
import { withAddedLine } from './purchase-lines';

const shelf: Shelf<PurchaseOrderReadModel> = {
  id: 'purchaseOrderId',
  find: (store, id) => store.getPurchaseOrderById(id),
  save: (store, order) => store.savePurchaseOrder(order),
};

const changesOrder = <Content extends object>(
  expected: Expected<Content>,
  change: (known: PurchaseOrderReadModel, content: Content) => PurchaseOrderReadModel,
) => changes(shelf, expected, change);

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

type Header = Pick<
  PurchaseOrderReadModel,
  'supplierId' | 'supplierName' | 'locationId' | 'expectedDate' | 'items' | 'totals'
>;

export const purchaseOrder: Projection = {
  PurchaseOrderCreated: created,
  PurchaseOrderUpdated: changesOrder<Header>(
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
  PurchaseOrderItemAdded: changesOrder<{ item: PurchaseOrderLine }>({ item: 'record' }, withAddedLine),
  PurchaseOrderApproved: changesOrder<{ approvedAt: string }>({ approvedAt: 'text' }, (known, { approvedAt }) => ({
    ...known,
    status: 'approved',
    approvedAt,
  })),
  PurchaseOrderReceived: changesOrder<Pick<PurchaseOrderReadModel, 'status'>>(
    { status: 'text' },
    (known, { status }) => ({
      ...known,
      status,
    }),
  ),
  PurchaseOrderCancelled: changesOrder({}, (known) => ({ ...known, status: 'cancelled' })),
  PurchaseOrderClosedShort: changesOrder<Pick<PurchaseOrderReadModel, 'closedShort'>>(
    { closedShort: 'record' },
    (known, { closedShort }) => ({ ...known, closedShort }),
  ),
};
