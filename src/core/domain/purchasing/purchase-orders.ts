import type {
  OrderPending,
  OrderPendingLine,
  PurchaseOrderLine,
  PurchaseOrderReadModel,
} from '../../types/purchase-orders';
import type { PurchaseLineInput, PurchaseReadModel } from '../../types/purchases';
import type { TenantConfig } from '../../types/tenant-config';
import { DomainError } from '../domain-error';
import { optionalText } from '../required-text';
import { roundQuantity } from '../rounding';
import { totalsOf } from '../sales/sale-model';
import { compareText } from '../text';
import { fillingOf } from './order-filling';
import {
  afterOrderApproved,
  afterOrderCancelled,
  afterOrderClosedShort,
  afterOrderLineAdded,
  afterOrderReceived,
  afterOrderUpdated,
} from './order-steps';
import { grossUnitCostOf, pricePurchaseLine } from './purchase-lines';

/** A quantity below this, in base units, comes from rounding and isn't goods. */
const NOTHING = 0.0001;

export function buildPurchaseOrderModel(
  fields: Omit<PurchaseOrderReadModel, 'status' | 'items' | 'totals' | 'approvedAt' | 'closedShort'>,
): PurchaseOrderReadModel {
  return {
    ...fields,
    supplierName: orderSupplier(fields.supplierName),
    documentNumber: optionalText(fields.documentNumber),
    status: 'draft',
    items: [],
    totals: totalsOf([]),
  };
}

export function orderSupplier(supplierName: string) {
  const name = supplierName.trim();
  if (!name) throw new DomainError('La orden necesita un proveedor.');
  return name;
}

export function replacePurchaseOrderItemsModel(
  order: PurchaseOrderReadModel,
  lines: readonly PurchaseLineInput[],
): PurchaseOrderReadModel {
  if (order.status !== 'draft') {
    throw new DomainError('Solo un borrador se puede editar: una orden aprobada ya es un compromiso con el proveedor.');
  }
  return afterOrderUpdated(order, { ...order, items: lines.map(purchaseOrderLine) });
}

export function addItemToPurchaseOrderModel(
  order: PurchaseOrderReadModel,
  line: PurchaseLineInput & Pick<PurchaseOrderLine, 'lineId'>,
): PurchaseOrderReadModel {
  if (order.status !== 'draft') throw new DomainError('Solo se le agregan productos a una orden en borrador.');
  return afterOrderLineAdded(order, { item: purchaseOrderLine(line) });
}

export function approvePurchaseOrderModel(order: PurchaseOrderReadModel, approvedAt: string): PurchaseOrderReadModel {
  if (order.status !== 'draft') throw new DomainError('Solo se aprueba una orden en borrador.');
  if (order.items.length === 0) throw new DomainError('No se puede aprobar una orden sin productos.');
  return afterOrderApproved(order, { approvedAt });
}

export function applyReceiptToPurchaseOrderModel(
  order: PurchaseOrderReadModel,
  partial: boolean,
): PurchaseOrderReadModel {
  if (order.status === 'received') throw new DomainError('Esta orden ya se recibió por completo.');
  if (!isUnderWay(order)) throw new DomainError('Solo se recibe contra una orden aprobada.');
  return afterOrderReceived(order, { status: partial ? 'partially_received' : 'received' });
}

/** An order stays "approved" until the invoice for its goods is here. So `arrived` says whether any goods have come. */
export function cancelPurchaseOrderModel(
  order: PurchaseOrderReadModel,
  arrived: OrderPending['status'] = 'pending',
): PurchaseOrderReadModel {
  if (order.status === 'received' || (isUnderWay(order) && arrived === 'complete')) {
    throw new DomainError('No se cancela una orden que ya se recibió.');
  }
  if (order.status === 'partially_received' || (isUnderWay(order) && arrived === 'partial')) {
    throw new DomainError(
      'Esta orden ya recibió mercadería: no se cancela, se cierra indicando por qué no llegó el resto.',
    );
  }
  if (order.status === 'cancelled') throw new DomainError('Esta orden ya está cancelada.');
  return afterOrderCancelled(order);
}

/** The rest won't come. What arrived stays as it is, and no more is received against the order. */
export function closePurchaseOrderShortModel(
  order: PurchaseOrderReadModel,
  closedShort: NonNullable<PurchaseOrderReadModel['closedShort']>,
): PurchaseOrderReadModel {
  const reason = closedShort.reason.trim();
  if (!reason) throw new DomainError('Cerrar la orden exige un motivo.');
  if (order.closedShort) throw new DomainError('Esta orden ya está cerrada.');
  if (!isUnderWay(order)) throw new DomainError('Solo se cierra una orden aprobada que no llegó completa.');
  return afterOrderClosedShort(order, { closedShort: { ...closedShort, reason } });
}

/** Approved and not yet received whole. */
export const isUnderWay = ({ status }: Pick<PurchaseOrderReadModel, 'status'>) =>
  status === 'approved' || status === 'partially_received';

/** Under way, and nobody has said that the rest won't come. */
export const expectsGoods = (order: Pick<PurchaseOrderReadModel, 'status' | 'closedShort'>) =>
  isUnderWay(order) && !order.closedShort;

/** Refuses goods for an order that expects none. */
export function assertExpectsGoods(order: PurchaseOrderReadModel) {
  if (!isUnderWay(order)) throw new DomainError('Solo se recibe contra una orden aprobada.');
  if (order.closedShort) throw new DomainError('Esa orden se cerró: ya no se espera el resto.');
}

/** Whether only an administrator may commit the business to this amount, IGV included. */
export function purchaseOrderNeedsAdminApproval(
  config: Partial<Pick<TenantConfig, 'purchaseOrderApproval' | 'purchaseOrderApprovalThreshold'>> | null,
  total: number,
) {
  if (config?.purchaseOrderApproval === 'always') return true;
  return config?.purchaseOrderApproval === 'above_amount' && total > (config.purchaseOrderApprovalThreshold ?? 0);
}

/** What of an order is still to come. */
export function computeOrderPending(
  order: PurchaseOrderReadModel,
  receptions: readonly Pick<PurchaseReadModel, 'purchaseOrderId' | 'status' | 'items'>[],
): OrderPending {
  const filling = fillingOf(order, receptions);
  const lines = order.items.map((line): OrderPendingLine => {
    const { productId, sku, name, unitCode, conversionFactor, baseQuantity: ordered, baseUnitCost: unitCost } = line;
    const grossUnitCost = grossUnitCostOf(line) ?? unitCost;
    const pending = filling.leftOf(line);
    const received = roundQuantity(ordered - pending);
    return { productId, sku, name, unitCode, conversionFactor, ordered, received, pending, unitCost, grossUnitCost };
  });
  const pendingLines = lines.filter(({ pending }) => pending > NOTHING);
  const begun = lines.some(({ received }) => received > NOTHING);
  return {
    purchaseOrderId: order.purchaseOrderId,
    status: pendingLines.length === 0 ? 'complete' : begun ? 'partial' : 'pending',
    lines,
    pendingLines,
    totalPending: pendingLines.reduce((sum, { pending }) => sum + pending, 0),
  };
}

/** Whether any of an order's goods are here. */
export const hasBegun = (...of: Parameters<typeof computeOrderPending>) =>
  computeOrderPending(...of).lines.some(({ received }) => received > NOTHING);

/** The orders that still expect goods, oldest first. */
export function listPendingOrders<Order extends PurchaseOrderReadModel>(
  orders: readonly Order[],
  receptions: readonly PurchaseReadModel[],
): { order: Order; pending: OrderPending }[] {
  const receptionsOf = new Map<string, PurchaseReadModel[]>();
  for (const reception of receptions) {
    const { purchaseOrderId = '' } = reception;
    const known = receptionsOf.get(purchaseOrderId);
    if (known) known.push(reception);
    else receptionsOf.set(purchaseOrderId, [reception]);
  }
  return orders
    .filter(expectsGoods)
    .map((order) => ({ order, pending: computeOrderPending(order, receptionsOf.get(order.purchaseOrderId) ?? []) }))
    .filter(({ pending }) => pending.status !== 'complete')
    .sort(({ order: one }, { order: other }) => compareText(one.createdAt, other.createdAt));
}

/** A quantity in the unit of the order's line, when it fills whole ones. */
export function enUnidadDeCompra(
  { unitCode, conversionFactor }: Pick<PurchaseOrderLine, 'unitCode' | 'conversionFactor'>,
  baseQuantity: number,
) {
  const quantity = baseQuantity / conversionFactor;
  return conversionFactor > 1 && quantity % 1 < NOTHING
    ? { quantity, unitCode, conversionFactor, baseQuantity }
    : { quantity: baseQuantity, conversionFactor: 1, baseQuantity };
}

/** A pending line as the supplier's invoice would show it, IGV included. */
export function pendienteEnUnidadDeCompra(line: OrderPendingLine) {
  const { baseQuantity: pending, ...inUnit } = enUnidadDeCompra(line, line.pending);
  const { grossUnitCost } = line;
  return { ...inUnit, grossUnitCost: grossUnitCost * inUnit.conversionFactor, grossTotal: grossUnitCost * pending };
}

/** The line as an order keeps it; refuses what can't be ordered. */
export function purchaseOrderLine(line: PurchaseLineInput & Pick<PurchaseOrderLine, 'lineId'>): PurchaseOrderLine {
  if (!(line.quantity > 0)) throw new DomainError('Order item quantity tiene que ser mayor a cero.');
  if (!(line.unitCost > 0)) throw new DomainError('Order item unit cost tiene que ser mayor a cero.');
  if (!(line.taxRate >= 0)) throw new DomainError('El IGV de una línea no puede ser negativo.');
  if (!((line.conversionFactor ?? 1) > 0)) {
    throw new DomainError('Order conversion factor tiene que ser mayor a cero.');
  }
  return pricePurchaseLine(line);
}
