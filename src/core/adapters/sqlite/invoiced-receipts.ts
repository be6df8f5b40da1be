import { type DerivedTable, listIn } from './derived-tables';

const text = 'TEXT NOT NULL';

/** Which receptions a supplier's invoice names. */
export const invoicedReceipts: DerivedTable = {
  name: 'core_invoiced_receipts',
  columns: { tenant_id: text, invoice_id: text, purchase_id: text },
  key: ['invoice_id', 'purchase_id'],
  indexes: { idx_core_invoiced_receipts_purchase: '(tenant_id, purchase_id)' },
  record: 'invoice',
  recordId: 'invoice_id',
  recordTable: 'core_supplier_invoices',
  rows: `
    SELECT DISTINCT tenant_id, invoice_id, receipt.value
    FROM core_supplier_invoices, ${listIn('receiptIds')} AS receipt
    WHERE receipt.value IS NOT NULL`,
};

/** The invoices that name receptions whose ids come as a JSON list. */
export const INVOICES_OF_RECEIPTS = `
  SELECT invoice_id FROM core_invoiced_receipts
  WHERE tenant_id = ? AND purchase_id IN (SELECT value FROM json_each(?))`;
