import {
  computeInvoiceLineMatch,
  type MatchableInvoice,
  orderedLinesFor,
} from '../../../../core/domain/purchasing/invoice-match';
import type { PurchaseOrderReadModel } from '../../../../core/types/purchase-orders';
import type { PurchaseReadModel } from '../../../../core/types/purchases';
import type { TenantConfig } from '../../../../core/types/tenant-config';
import { confirmar } from '../../../composables/usePrompt';
import type { OrderReads } from '../orders/orders-under-way';

type Policies = Pick<Partial<TenantConfig>, 'invoiceMatchThreeWay' | 'invoiceMatchTolerancePct'>;

interface Goods {
  receipts: readonly PurchaseReadModel[];
  orders: readonly PurchaseOrderReadModel[];
}

/** Describes each product for which the invoice doesn't agree with what came, or charges more than the order. */
export function differencesOf(invoice: MatchableInvoice, { receipts, orders }: Goods, policies: Policies) {
  const ordered = orderedLinesFor(invoice, receipts, orders);
  return computeInvoiceLineMatch(invoice, receipts, policies.invoiceMatchTolerancePct, ordered)
    .rows.filter(({ status, priceVsOrder }) => status !== 'matched' || priceVsOrder)
    .map(
      ({ name, receivedQty, invoicedQty, priceVsOrder }) =>
        `${name}: recibido ${receivedQty} vs facturado ${invoicedQty}${priceVsOrder ? ' · precio > OC' : ''}`,
    );
}

/** The orders of the received goods. None if the shop compares invoices only with receptions. */
export async function ordersToCompare(
  pos: OrderReads,
  receipts: readonly PurchaseReadModel[],
  { invoiceMatchThreeWay }: Policies,
) {
  const purchaseOrderIds = receipts.flatMap(({ purchaseOrderId }) => purchaseOrderId ?? []);
  return invoiceMatchThreeWay && purchaseOrderIds.length > 0
    ? pos.listPurchaseOrdersDetailed({ purchaseOrderIds })
    : [];
}

/**
 * Compares a new invoice with its goods, and asks if they differ. Answers whether the invoice will wait for an
 * administrator; undefined if the user wants to check it first.
 */
export async function compareNewInvoice(pos: OrderReads, invoice: MatchableInvoice, policies: Policies) {
  // The receptions may have been corrected since they were chosen.
  const receipts = await pos.listPurchasesDetailed({ purchaseIds: [...invoice.receiptIds] });
  const orders = await ordersToCompare(pos, receipts, policies);
  const differences = differencesOf(invoice, { receipts, orders }, policies);
  if (differences.length === 0) return { held: false };
  const agreed = await confirmar({
    title: 'La factura no concilia con lo recibido',
    message: 'Cantidad o precio distintos de la OC. Se registrará como «pendiente de revisar».',
    items: differences.map((texto) => ({ texto })),
    confirmLabel: 'Registrar igual',
  });
  return agreed ? { held: true } : undefined;
}
