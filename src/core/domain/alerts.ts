import type { Actor } from '../types/actor';
import type { CustomerAgingRow } from '../types/customers';
import type { AlertNotification } from '../types/notifications';
import type { PurchaseOrderReadModel } from '../types/purchase-orders';
import { amountText, bySeverityThenTime, canSeeNotification, plainAmount, quantityText } from './notifications';
import {
  computeInvoiceMatch,
  invoiceMatchStatus,
  type MatchableInvoice,
  type MatchableReception,
  orderedLinesFor,
} from './purchasing/invoice-match';
import { reorderUrgency } from './restock/reorder-urgency';
import { roundMoney, roundQuantity } from './rounding';

/** What the alerts are made from. A product or location without a name is shown by its id. */
export interface NotificationInputs {
  reorder: readonly {
    productId: string;
    locationId: string;
    onHand: number;
    reorderPoint: number;
    /** Null without demand. */
    daysOfCover: number | null;
    needsReorder: boolean;
  }[];
  /** Sites whose shop floor waits for goods. */
  storeRestock?: readonly { siteId: string; siteName: string; pending: number; late: number }[];
  expiring: readonly {
    productId: string;
    name: string;
    locationId: string;
    lotCode?: string;
    expiresAt: string;
    remainingQuantity: number;
  }[];
  invoices: readonly (MatchableInvoice & {
    invoiceId: string;
    status: string;
    /** Set once an administrator accepted the difference. */
    matchReview?: unknown;
    supplierName: string;
    /** Both empty on a purchase without document, which has an internal number instead. */
    serie: string;
    correlativo: string;
    internalNumber?: string;
    createdAt: string;
  })[];
  /** With their lines, since these are compared. */
  purchases: readonly MatchableReception[];
  /** Given if invoices are compared with their purchase orders too. */
  orders?: readonly PurchaseOrderReadModel[];
  tolerancePct?: number;
  toleranceAmount?: number;
  aging: readonly CustomerAgingRow[];
  productNameById: ReadonlyMap<string, string>;
  locationNameById: ReadonlyMap<string, string>;
}

/** What needs doing now; an alert lasts as long as its cause. */
export function buildNotifications(inputs: NotificationInputs, actor: Actor, now: string): AlertNotification[] {
  return [
    ...restockAlerts(inputs, now),
    ...storeRestockAlerts(inputs, now),
    ...expiryAlerts(inputs, now),
    ...invoiceAlerts(inputs),
    ...overdueAlerts(inputs, now),
  ]
    .filter(({ category }) => canSeeNotification(actor, category))
    .sort(bySeverityThenTime);
}

const counted = (count: number, one: string, many: string) => `${count} ${count === 1 ? one : many}`;

function restockAlerts({ reorder, productNameById, locationNameById }: NotificationInputs, now: string) {
  return reorder
    .filter(({ needsReorder }) => needsReorder)
    .map(({ productId, locationId, onHand, reorderPoint, daysOfCover }): AlertNotification => {
      const urgency = reorderUrgency(daysOfCover);
      const name = productNameById.get(productId) ?? productId;
      const place = locationNameById.get(locationId) ?? locationId;
      const cover = daysOfCover === null ? '' : ` · ${quantityText(daysOfCover)}d de cobertura`;
      return {
        id: `restock:${productId}:${locationId}`,
        kind: 'alert',
        category: 'restock',
        severity: onHand <= 0 || urgency === 'urgent' ? 'danger' : urgency === 'soon' ? 'warn' : 'info',
        title: `${onHand <= 0 ? 'Sin stock' : 'Reponer'}: ${name}`,
        detail: `${quantityText(onHand)}/${quantityText(reorderPoint)} en ${place}${cover}`,
        timestamp: now,
        target: { kind: 'reabastecimiento', id: productId, locationId },
      };
    });
}

function storeRestockAlerts({ storeRestock = [] }: NotificationInputs, now: string) {
  return storeRestock.map(
    ({ siteId, siteName, pending, late }): AlertNotification => ({
      id: `store-restock:${siteId}`,
      kind: 'alert',
      category: 'store_restock',
      severity: late > 0 ? 'danger' : 'warn',
      title: `Reponer tienda: ${counted(pending, 'producto', 'productos')}`,
      detail: late > 0 ? `${siteName} · ${counted(late, 'atrasado', 'atrasados')}` : siteName,
      timestamp: now,
      target: { kind: 'reponer-tienda' },
    }),
  );
}

type ExpiringLot = NotificationInputs['expiring'][number];

/**
 * Adds up the goods of one lot in one location. They may have arrived in several deliveries or been returned by
 * customers.
 */
function lotsOnShelves(expiring: readonly ExpiringLot[]) {
  const lots = new Map<string, ExpiringLot>();
  for (const lot of expiring) {
    if (!(lot.remainingQuantity > 0)) continue;
    const id = ['expiry', lot.productId, lot.lotCode, lot.expiresAt, lot.locationId].join(':');
    const before = lots.get(id)?.remainingQuantity ?? 0;
    lots.set(id, { ...(lots.get(id) ?? lot), remainingQuantity: roundQuantity(before + lot.remainingQuantity) });
  }
  return [...lots];
}

function expiryAlerts({ expiring, locationNameById }: NotificationInputs, now: string) {
  return lotsOnShelves(expiring).map(
    ([id, { productId, name, locationId, expiresAt, remainingQuantity }]): AlertNotification => {
      const expired = expiresAt <= now;
      const place = locationNameById.get(locationId) ?? locationId;
      return {
        id,
        kind: 'alert',
        category: 'expiry',
        severity: expired ? 'danger' : 'warn',
        title: `${expired ? 'Vencido' : 'Por vencer'}: ${name || productId}`,
        detail: `${quantityText(remainingQuantity)} u · vence ${expiresAt.slice(0, 10)} · ${place}`,
        timestamp: expiresAt,
        target: { kind: 'inventario', id: productId },
      };
    },
  );
}

/** Invoices that don't match what was received, until an administrator accepts the difference. */
function invoiceAlerts(inputs: NotificationInputs) {
  const { invoices, orders = [], tolerancePct, toleranceAmount } = inputs;
  const purchaseById = new Map(inputs.purchases.map((purchase) => [purchase.purchaseId, purchase]));
  return invoices
    .filter(({ status, matchReview }) => status !== 'cancelled' && !matchReview)
    .flatMap((invoice): AlertNotification[] => {
      const purchases = invoice.receiptIds.flatMap((purchaseId) => purchaseById.get(purchaseId) ?? []);
      const ordered = orderedLinesFor(invoice, purchases, orders);
      const status = invoiceMatchStatus(invoice, purchases, tolerancePct, toleranceAmount, ordered);
      if (status !== 'discrepancy') return [];
      const match = computeInvoiceMatch(invoice, purchases);
      const { invoiceId, supplierName, serie, correlativo, internalNumber, createdAt } = invoice;
      const sides = `fact. ${plainAmount(match.invoicedTotal)} vs recib. ${plainAmount(match.receivedTotal)}`;
      return [
        {
          id: `invoice:${invoiceId}`,
          kind: 'alert',
          category: 'invoice_approval',
          severity: 'warn',
          title: `Factura por aprobar: ${supplierName}`,
          detail: `${internalNumber ?? `${serie}-${correlativo}`} · dif ${amountText(match.delta)} (${sides})`,
          timestamp: createdAt,
          target: { kind: 'facturas-compra', id: invoiceId },
        },
      ];
    });
}

function overdueAlerts({ aging }: NotificationInputs, now: string) {
  return aging.flatMap(({ customerId, name, b0_30, b31_60, b61_90, b90plus }): AlertNotification[] => {
    const overdue = roundMoney(b0_30 + b31_60 + b61_90 + b90plus);
    if (overdue <= 0.01) return [];
    const longOverdue = b90plus > 0.01;
    return [
      {
        id: `ar:${customerId}`,
        kind: 'alert',
        category: 'ar_overdue',
        severity: longOverdue ? 'danger' : 'warn',
        title: `Crédito vencido: ${name}`,
        detail: `${amountText(overdue)} vencido${longOverdue ? ` · ${amountText(b90plus)} +90d` : ''}`,
        timestamp: now,
        target: { kind: 'cuentas-cobrar', id: customerId },
      },
    ];
  });
}
