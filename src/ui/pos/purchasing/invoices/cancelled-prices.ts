import { orderedLineFor } from '../../../../core/domain/purchasing/order-filling';
import { grossUnitCostOf } from '../../../../core/domain/purchasing/purchase-lines';
import { arrivalOf } from '../../../../core/domain/purchasing/purchases';
import { sumBy } from '../../../../core/domain/quantity-map';
import type { CoreOperations } from '../../../../core/types/operations';
import type { PurchaseOrderReadModel } from '../../../../core/types/purchase-orders';
import type { PurchaseReadModel } from '../../../../core/types/purchases';
import type { SupplierInvoiceReadModel } from '../../../../core/types/supplier-invoices';

/*
 * Goods whose invoice was cancelled keep the cost that it gave them, with their part of its freight and discount. When
 * it is entered again its own prices are wanted: with that cost the freight would be paid twice.
 */

type Reads = Pick<CoreOperations, 'listSupplierInvoices' | 'getSupplierInvoice' | 'listPurchaseOrdersDetailed'>;

export interface PricesBefore {
  /** Cancelled ones, the newest first. They no longer tell which receptions they covered. */
  invoices: readonly SupplierInvoiceReadModel[];
  orders: readonly PurchaseOrderReadModel[];
}

/** Whether an invoice has set what the goods cost. */
const isCosted = ({ completedAt }: PurchaseReadModel) => completedAt !== undefined;

export async function readPricesBefore(pos: Reads, unbilled: readonly PurchaseReadModel[]): Promise<PricesBefore> {
  const costed = unbilled.filter(isCosted);
  if (costed.length === 0) return { invoices: [], orders: [] };
  const purchaseOrderIds = costed.flatMap(({ purchaseOrderId }) => purchaseOrderId ?? []);
  const cancelled = (await pos.listSupplierInvoices()).filter(
    (invoice) =>
      invoice.status === 'cancelled' &&
      costed.some((receipt) => receipt.supplierId === invoice.supplierId && arrivalOf(receipt) <= invoice.createdAt),
  );
  const [invoices, orders] = await Promise.all([
    Promise.all(cancelled.map(({ invoiceId }) => pos.getSupplierInvoice(invoiceId))),
    purchaseOrderIds.length > 0 ? pos.listPurchaseOrdersDetailed({ purchaseOrderIds }) : [],
  ]);
  return { invoices: invoices.flatMap((invoice) => invoice ?? []), orders };
}

/** Whether the invoice charges the goods of these receptions: all of them and nothing else, or more besides. */
function charges(
  { supplierId, lines = [] }: SupplierInvoiceReadModel,
  receipts: readonly PurchaseReadModel[],
  besides?: 'more',
) {
  const productOf = ({ productId }: { productId: string }) => productId;
  const charged = sumBy(lines, productOf, ({ quantity }) => quantity);
  const came = sumBy(
    receipts.flatMap(({ items }) => items),
    productOf,
    ({ baseQuantity }) => baseQuantity,
  );
  const left = [...came].map(([productId, quantity]) => (charged.get(productId) ?? 0) - quantity);
  return (
    receipts.every((receipt) => receipt.supplierId === supplierId) &&
    (besides ? left.every((rest) => rest >= 0) : charged.size === came.size && left.every((rest) => rest === 0))
  );
}

/** Per base unit and IGV included: by the cancelled invoice of these receptions, else as ordered. */
export function pricesBefore(chosen: readonly PurchaseReadModel[], { invoices, orders }: PricesBefore) {
  const costed = chosen.filter(isCosted);
  const ofAll = invoices.find((invoice) => charges(invoice, costed));
  const invoiceOf = (receipt: PurchaseReadModel) =>
    ofAll ??
    invoices.find((invoice) => charges(invoice, [receipt])) ??
    // Perhaps it was cancelled because it had taken in one reception too many.
    invoices.find((invoice) => charges(invoice, [receipt], 'more'));

  return (receipt: PurchaseReadModel, productId: string) => {
    if (!isCosted(receipt)) return undefined;
    const own = invoiceOf(receipt)?.lines?.filter((line) => line.productId === productId) ?? [];
    const units = own.reduce((sum, { quantity }) => sum + quantity, 0);
    if (units > 0) return own.reduce((sum, { lineTotal, taxRate }) => sum + lineTotal * (1 + taxRate), 0) / units;
    const order = orders.find(({ purchaseOrderId }) => purchaseOrderId === receipt.purchaseOrderId);
    const item = receipt.items.find((one) => one.productId === productId);
    const agreed = order && item && orderedLineFor(order, item);
    return agreed && grossUnitCostOf(agreed);
  };
}
