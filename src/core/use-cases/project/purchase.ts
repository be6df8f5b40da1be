import { buildPurchaseModel } from '../../domain/purchasing/purchases';
import type { PurchaseItem, PurchaseReadModel, ReceiptCorrection } from '../../types/purchases';
import { applyLayerCosts } from '../stock/apply-stock-event';
import { lateCostsOf, layersOf } from './inventory';
import { observeNumber } from './numbers';
import {
  changes,
  type Expected,
  type Projection,
  type Projector,
  type Shelf,
  savesWhole,
  wholeRecord,
} from './projection';

const shelf: Shelf<PurchaseReadModel> = {
  id: 'purchaseId',
  find: (store, id) => store.getPurchaseById(id),
  save: (store, purchase) => store.savePurchase(purchase),
};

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
  await store.savePurchase({ ...draft, internalNumber, supplierDispatchGuide });
  return true;
};

const amounts = { items: 'records', totals: 'record' } as const;
const itemsChanged = changesReceipt(['items', 'totals', 'incompleteReason'], amounts);

/** The invoice told what the goods cost: their layers and the books follow. */
const itemCostUpdated: Projector = async (store, event) => {
  const layers = layersOf(event);
  const bookLateCosts = lateCostsOf(event);
  if (!(await itemsChanged(store, event))) return false;
  await applyLayerCosts(store, layers);
  await bookLateCosts(store);
  return true;
};

type QuantityCorrected = Pick<PurchaseReadModel, 'items' | 'totals'> &
  Pick<ReceiptCorrection, 'lineIndex' | 'previousQuantity' | 'newQuantity' | 'reason'>;

export const purchase: Projection = {
  PurchaseCreated: created,
  PurchaseDraftSaved: savesWhole<PurchaseReadModel>(
    'purchase',
    { purchaseId: 'text', locationId: 'text', status: 'text', ...amounts, createdAt: 'text' },
    async (store, draft) => {
      await observeNumber(store, draft.tenantId, 'purchase', draft.internalNumber);
      await store.savePurchase(draft);
    },
  ),
  PurchaseItemAdded: changes<PurchaseReadModel, { item: PurchaseItem; totals: PurchaseReadModel['totals'] }>(
    shelf,
    { item: 'record', totals: 'record' },
    (known, { item, totals }) => ({ ...known, items: [...known.items, item], totals }),
  ),
  PurchaseReceived: changesReceipt(['receivedAt', 'totals'], { receivedAt: 'text' }, { status: 'received' }),
  PurchaseReceivedIncomplete: changesReceipt(
    ['receivedAt', 'incompleteReason', 'totals'],
    { receivedAt: 'text' },
    { status: 'incomplete' },
  ),
  PurchaseApproved: changesReceipt([], {}, { status: 'approved' }),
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
    { ...amounts, lineIndex: 'number', previousQuantity: 'number', newQuantity: 'number', reason: 'text' },
    (known, { items, totals, lineIndex, previousQuantity, newQuantity, reason }, { actorId, deviceTs }) => {
      const productName = items[lineIndex]?.name ?? '';
      const quantities = { lineIndex, productName, previousQuantity, newQuantity, reason };
      const correction = { ...quantities, correctedBy: actorId, correctedAt: deviceTs };
      return { ...known, items, totals, corrections: [...(known.corrections ?? []), correction] };
    },
  ),
};
