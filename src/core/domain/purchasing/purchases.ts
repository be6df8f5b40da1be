import type { PurchaseItem, PurchaseItemInput, PurchaseReadModel } from '../../types/purchases';
import { DomainError } from '../domain-error';
import { optionalText } from '../required-text';
import { totalsOf } from '../sales/sale-model';
import { pricePurchaseLine } from './purchase-lines';
import {
  afterApproval,
  afterCancelling,
  afterCompletion,
  afterDirectReception,
  afterIncompleteReception,
  afterLineAdded,
  afterSupplierUpdate,
  changeLine,
} from './purchase-steps';

/** All that a reception has before goods are entered. */
export type PurchaseHeader = Pick<
  PurchaseReadModel,
  | 'tenantId'
  | 'purchaseId'
  | 'internalNumber'
  | 'purchaseOrderId'
  | 'supplierId'
  | 'supplierName'
  | 'documentNumber'
  | 'supplierDispatchGuide'
  | 'createdBy'
  | 'terminalId'
  | 'locationId'
  | 'createdAt'
>;

export function buildPurchaseModel(fields: PurchaseHeader): PurchaseReadModel {
  const locationId = fields.locationId.trim();
  if (!locationId) throw new DomainError('La recepción necesita un almacén.');
  return {
    ...fields,
    supplierName: fields.supplierName.trim(),
    documentNumber: optionalText(fields.documentNumber),
    locationId,
    status: 'draft',
    items: [],
    totals: totalsOf([]),
  };
}

export function addItemToPurchaseModel(purchase: PurchaseReadModel, item: PurchaseItemInput): PurchaseReadModel {
  if (purchase.status !== 'draft' && purchase.status !== 'incomplete') {
    throw new DomainError('Solo se le agregan productos a una recepción en borrador o incompleta.');
  }
  return afterLineAdded(purchase, { item: receptionLine(item) });
}

/** For goods that came with their document. Nothing is missing any more. */
export const receivePurchaseModel = (purchase: PurchaseReadModel, receivedAt: string): PurchaseReadModel =>
  afterDirectReception(receivableDraft(purchase), { receivedAt });

/** For goods that came before the supplier's invoice. */
export const receiveIncompletePurchaseModel = (purchase: PurchaseReadModel, receivedAt: string): PurchaseReadModel =>
  afterIncompleteReception(receivableDraft(purchase), { receivedAt });

export function approveReceiptModel(purchase: PurchaseReadModel): PurchaseReadModel {
  if (purchase.status !== 'incomplete') {
    throw new DomainError('Solo una recepción recibida (pendiente) se puede aprobar.');
  }
  return afterApproval(purchase);
}

type SupplierDetails = Partial<Pick<PurchaseReadModel, 'supplierId' | 'supplierName' | 'documentNumber'>>;

export function completePurchaseModel(
  purchase: PurchaseReadModel,
  details: SupplierDetails,
  completedAt: string,
): PurchaseReadModel {
  if (purchase.status !== 'incomplete' && purchase.status !== 'approved') {
    throw new DomainError('Solo se completa una recepción incompleta o aprobada.');
  }
  const supplier = supplierOf(purchase, details, 'Para completar la recepción falta el proveedor.');
  return afterCompletion(purchase, { ...supplier, completedAt });
}

/**
 * Whether a complete reception is on no invoice, for example because its invoice was cancelled. Its supplier may then
 * still change.
 */
export const isFreeOfInvoice = ({ status, invoiceId }: Pick<PurchaseReadModel, 'status' | 'invoiceId'>) =>
  status === 'received' && !invoiceId;

export function updatePurchaseSupplierModel(
  purchase: PurchaseReadModel,
  details: SupplierDetails & Pick<PurchaseReadModel, 'supplierName'>,
): PurchaseReadModel {
  const afterInvoice = isFreeOfInvoice(purchase);
  if (purchase.status !== 'draft' && purchase.status !== 'incomplete' && !afterInvoice) {
    throw new DomainError('Solo se le cambia el proveedor a una recepción en borrador, incompleta o sin factura.');
  }
  return afterSupplierUpdate(purchase, { ...supplierOf(purchase, details, 'Falta el proveedor.'), afterInvoice });
}

export function cancelPurchaseModel(purchase: PurchaseReadModel): PurchaseReadModel {
  if (purchase.status === 'cancelled') throw new DomainError('Esa recepción ya está cancelada.');
  if (purchase.status !== 'draft') throw new DomainError('No se cancela una recepción ya recibida.');
  return afterCancelling(purchase);
}

/** The line at that position, as the screens count from 0. */
export function purchaseLineAt({ items }: Pick<PurchaseReadModel, 'items'>, lineIndex: number): PurchaseItem {
  const line = Number.isInteger(lineIndex) ? items[lineIndex] : undefined;
  if (!line) throw new DomainError('Purchase line index out of range.');
  return line;
}

/** The cost is net, per line unit. */
export const updatePurchaseItemCostModel = (
  purchase: PurchaseReadModel,
  lineIndex: number,
  newUnitCost: number,
  newTaxRate: number,
) => ({
  purchase: enterLine(purchase, lineIndex, { unitCost: newUnitCost, taxRate: newTaxRate }),
  previousUnitCost: purchaseLineAt(purchase, lineIndex).unitCost,
});

export function updatePurchaseItemQuantityModel(purchase: PurchaseReadModel, lineIndex: number, newQuantity: number) {
  const { quantity, baseQuantity } = purchaseLineAt(purchase, lineIndex);
  return {
    purchase: enterLine(purchase, lineIndex, { quantity: newQuantity }),
    previousQuantity: quantity,
    previousBaseQuantity: baseQuantity,
  };
}

function enterLine(purchase: PurchaseReadModel, lineIndex: number, changes: Partial<PurchaseItemInput>) {
  receptionLine({ ...purchaseLineAt(purchase, lineIndex), ...changes });
  return changeLine(purchase, lineIndex, changes);
}

/** Where a line's goods are stored. */
export const almacenDeLinea = (
  purchase: Pick<PurchaseReadModel, 'locationId'>,
  line: Pick<PurchaseItem, 'locationId'>,
) => line.locationId || purchase.locationId;

/** Every place in which a reception's goods are stored, in the order of its lines. */
export const almacenesDeCompra = (
  purchase: Pick<PurchaseReadModel, 'locationId'> & { items: readonly Pick<PurchaseItem, 'locationId'>[] },
): string[] =>
  purchase.items.length > 0
    ? [...new Set(purchase.items.map((line) => almacenDeLinea(purchase, line)))]
    : [purchase.locationId];

export const measureOf = ({ quantity, unitCode }: PurchaseItem) => ({ quantity, unitCode });

export const arrivalOf = ({ receivedAt, createdAt }: Pick<PurchaseReadModel, 'receivedAt' | 'createdAt'>) =>
  receivedAt ?? createdAt;

function receptionLine<Line extends PurchaseItemInput>(line: Line) {
  if (!(line.quantity > 0)) throw new DomainError('Purchase quantity tiene que ser mayor a cero.');
  if (!(line.unitCost >= 0)) throw new DomainError('El costo unitario no puede ser negativo.');
  if (!(line.taxRate >= 0)) throw new DomainError('El IGV no puede ser negativo.');
  if (!((line.conversionFactor ?? 1) > 0)) {
    throw new DomainError('Purchase conversion factor tiene que ser mayor a cero.');
  }
  return pricePurchaseLine(line);
}

function receivableDraft(purchase: PurchaseReadModel) {
  if (purchase.status !== 'draft') throw new DomainError('Solo se recibe una recepción en borrador.');
  if (purchase.items.length === 0) throw new DomainError('No se puede recibir sin productos.');
  return purchase;
}

/** A field that is left out keeps its stored value. An empty supplier name is refused, even if a name is stored. */
function supplierOf(purchase: PurchaseReadModel, details: SupplierDetails, messageWithoutName: string) {
  const supplierName = (details.supplierName ?? purchase.supplierName).trim();
  if (!supplierName) throw new DomainError(messageWithoutName);
  return {
    supplierName,
    supplierId: details.supplierId ?? purchase.supplierId,
    documentNumber: optionalText(details.documentNumber ?? purchase.documentNumber),
  };
}
