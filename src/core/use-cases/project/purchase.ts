import { buildPurchaseModel } from '../../domain/purchasing/purchases';
import type { PurchaseItem, PurchaseReadModel, ReceiptCorrection } from '../../types/purchases';
import type { ReadModelStore } from '../../types/read-model-store';
import { applyLayerCosts } from '../stock/apply-stock-event';
import { lateCostsOf, layersOf } from './inventory';
import { observeNumber } from './numbers';
import {
  changes,
  type Expected,
  type Projection,
  type Projector,
  type Shelf,
  savesMember,
  wholeRecord,
} from './projection';
import { withAddedLine, withChangedLine } from './purchase-lines';

const shelf: Shelf<PurchaseReadModel> = {
  id: 'purchaseId',
  find: (store, id) => store.getPurchaseById(id),
  save: (store, purchase) => store.savePurchase(purchase),
};

/** Of several workers that follow a company's events one may have followed the invoice before its receipt. */
async function withItsInvoice(store: ReadModelStore, purchase: PurchaseReadModel): Promise<PurchaseReadModel> {
  const later = await store.listSupplierInvoicesSince(purchase.tenantId, purchase.createdAt);
  const own = later.find(
    ({ status, receiptIds }) => status !== 'cancelled' && receiptIds.includes(purchase.purchaseId),
  );
  return own ? { ...purchase, invoiceId: own.invoiceId } : purchase;
}

/** The event carries the fields that the step changed, under their own names. */
const changesReceipt = <Field extends keyof PurchaseReadModel>(
  fields: readonly Field[],
  expected: Expected<Pick<PurchaseReadModel, Field>>,
  step: Partial<PurchaseReadModel> = {},
) =>
  changes<PurchaseReadModel, Pick<PurchaseReadModel, Field>>(shelf, expected, (known, content) => ({
    ...known,
    ...Object.fromEntries(fields.map((field) => [field, content[field]])),
    ...step,
  }));

const created: Projector = async (store, event) => {
  const { purchaseId, purchaseOrderId, supplierId, supplierName, locationId, documentNumber, ...numbers } =
    wholeRecord<PurchaseReadModel>(event.payload, { purchaseId: 'text', locationId: 'text' }, event);
  const { internalNumber, supplierDispatchGuide } = numbers;
  await observeNumber(store, event.tenantId, 'purchase', internalNumber);
  if (await store.getPurchaseById(purchaseId)) return false;
  const draft = buildPurchaseModel({
    tenantId: event.tenantId,
    purchaseId,
    purchaseOrderId,
    supplierId,
    supplierName: supplierName ?? '',
    documentNumber,
    createdBy: event.actorId,
    terminalId: event.terminalId,
    locationId,
    createdAt: event.deviceTs,
  });
  await store.savePurchase(await withItsInvoice(store, { ...draft, internalNumber, supplierDispatchGuide }));
  return true;
};

type LineChanged = Pick<PurchaseReadModel, 'items' | 'incompleteReason'> & { lineIndex: number };

const itemCostChanged = changes<PurchaseReadModel, LineChanged>(
  shelf,
  { items: 'records', lineIndex: 'number' },
  (known, changed) => ({ ...known, ...withChangedLine(known, changed), incompleteReason: changed.incompleteReason }),
);

/** The invoice told what the goods cost: their layers and the books follow. */
const itemCostUpdated: Projector<LineChanged> = async (store, event) => {
  const layers = layersOf(event);
  const bookLateCosts = lateCostsOf(event);
  if (!(await itemCostChanged(store, event))) return false;
  await applyLayerCosts(store, layers);
  await bookLateCosts(store);
  return true;
};

type Received = Pick<PurchaseReadModel, 'receivedAt' | 'incompleteReason' | 'totals'> & Partial<PurchaseReadModel>;

type QuantityCorrected = Pick<PurchaseReadModel, 'items'> &
  Pick<ReceiptCorrection, 'lineIndex' | 'previousQuantity' | 'newQuantity' | 'reason'>;

export const purchase: Projection<'purchase'> = {
  PurchaseCreated: created,
  PurchaseDraftSaved: savesMember(
    'purchase',
    { purchaseId: 'text', locationId: 'text', status: 'text', items: 'records', totals: 'record', createdAt: 'text' },
    async (store, draft) => {
      await observeNumber(store, draft.tenantId, 'purchase', draft.internalNumber);
      // Received elsewhere meanwhile, or discarded: it is no draft any more.
      const known = await store.getPurchaseById(draft.purchaseId);
      if (!known) await store.savePurchase(await withItsInvoice(store, draft));
      else if (known.status === 'draft') await store.savePurchase(draft);
    },
  ),
  PurchaseItemAdded: changes<PurchaseReadModel, { item: PurchaseItem }>(shelf, { item: 'record' }, withAddedLine),
  PurchaseReceived: changesReceipt(['receivedAt', 'totals'], { receivedAt: 'text' }, { status: 'received' }),
  // Events of earlier versions don't tell the items.
  PurchaseReceivedIncomplete: changes<PurchaseReadModel, Received>(
    shelf,
    { receivedAt: 'text' },
    (known, { receivedAt, incompleteReason, items = known.items, totals }) => ({
      ...known,
      receivedAt,
      incompleteReason,
      items,
      totals,
      status: 'incomplete',
    }),
  ),
  // Its invoice may have come before the approval was heard of.
  PurchaseApproved: changes<PurchaseReadModel, object>(shelf, {}, (known) =>
    known.status === 'incomplete' ? { ...known, status: 'approved' } : null,
  ),
  PurchaseCompleted: changesReceipt(
    ['supplierId', 'supplierName', 'documentNumber', 'completedAt'],
    { supplierName: 'text', completedAt: 'text' },
    { status: 'received', incompleteReason: undefined },
  ),
  PurchaseCancelled: changesReceipt([], {}, { status: 'cancelled' }),
  PurchaseSupplierUpdated: changesReceipt(['supplierId', 'supplierName', 'documentNumber', 'incompleteReason'], {
    supplierName: 'text',
  }),
  PurchaseItemCostUpdated: itemCostUpdated,
  PurchaseReceiptQuantityAdjusted: changes<PurchaseReadModel, QuantityCorrected>(
    shelf,
    { items: 'records', lineIndex: 'number', previousQuantity: 'number', newQuantity: 'number', reason: 'text' },
    (known, corrected, { actorId, deviceTs }) => {
      const { items, lineIndex, previousQuantity, newQuantity, reason } = corrected;
      const productName = items[lineIndex]?.name ?? '';
      const quantities = { lineIndex, productName, previousQuantity, newQuantity, reason };
      const correction = { ...quantities, correctedBy: actorId, correctedAt: deviceTs };
      return {
        ...known,
        ...withChangedLine(known, corrected),
        corrections: [...(known.corrections ?? []), correction],
      };
    },
  ),
};
