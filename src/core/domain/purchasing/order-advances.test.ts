import { expect, test } from 'vitest';
import type { SupplierPaymentReadModel } from '../../types/payables';
import type { PurchaseOrderReadModel } from '../../types/purchase-orders';
import type { PurchaseReadModel } from '../../types/purchases';
import type { SupplierInvoiceReadModel } from '../../types/supplier-invoices';
import { listOpenPurchaseOrders } from './order-advances';

const order = (fields: Partial<PurchaseOrderReadModel> = {}) =>
  ({
    purchaseOrderId: 'o',
    supplierId: 's',
    status: 'approved',
    totals: { total: 500 },
    ...fields,
  }) as PurchaseOrderReadModel;
const closedShort = { at: '2', by: 'u', reason: 'No llegó' };

/** Day by day: "pay 100", "receive 300", "invoice" for what was received the day before. */
function history(steps: string[]) {
  const payments: SupplierPaymentReadModel[] = [];
  const invoices: SupplierInvoiceReadModel[] = [];
  const receptions: PurchaseReadModel[] = [];
  for (const [day, step] of steps.entries()) {
    const [what, amount = '0'] = step.split(' ');
    const createdAt = `2026-03-0${day}`;
    const at = { purchaseOrderId: 'o', createdAt };
    if (what === 'pay') payments.push({ ...at, amount: Number(amount) } as SupplierPaymentReadModel);
    if (what === 'receive') {
      receptions.push({ ...at, status: 'incomplete', totals: { total: Number(amount) } } as PurchaseReadModel);
    }
    if (what === 'invoice') {
      invoices.push({ invoiceId: step + day, status: 'posted', createdAt } as SupplierInvoiceReadModel);
      Object.assign(receptions.at(-1) ?? {}, { invoiceId: step + day });
    }
  }
  return { payments, invoices, receptions };
}

test.each<[string, string[], Partial<PurchaseOrderReadModel>, number]>([
  ['nothing paid', [], {}, 500],
  ['paid in part', ['pay 150'], {}, 350],
  ['paid whole', ['pay 500'], {}, 0],
  ['an invoice takes the advance before it', ['pay 100', 'receive 300', 'invoice'], {}, 200],
  ['an advance after an invoice is for the rest', ['receive 300', 'invoice', 'pay 150'], {}, 50],
  ['received cheaper than ordered', ['receive 480', 'invoice'], { status: 'received' }, 0],
  ['received and not invoiced', ['receive 480', 'pay 80'], { status: 'received' }, 400],
  ['under way', ['receive 100'], { status: 'partially_received' }, 0],
  ['closed short', ['receive 100', 'pay 40'], { status: 'partially_received', closedShort }, 60],
  ['closed with nothing received', [], { closedShort }, 0],
  ['cancelled', [], { status: 'cancelled' }, 0],
])('what remains of an order: %s', (_case, steps, fields, remaining) => {
  const { payments, invoices, receptions } = history(steps);
  const [open] = listOpenPurchaseOrders([order(fields)], invoices, payments, 's', receptions);
  expect(open?.remaining ?? 0).toBe(remaining);
});
