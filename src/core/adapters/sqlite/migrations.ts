import type { Database } from 'better-sqlite3';
import { holds, SALE_UNDELIVERED, SOURCE_OF } from './indexes';
import { supplierInvoices } from './record-tables';
import { TABLES } from './schema';

/**
 * Columns that have come since an earlier version made its tables. The file holds no version: they tell by themselves.
 * Answers which were missing.
 */
function addMissingColumns(db: Database) {
  const columnsOf = db.prepare<[tables: string], string>(
    "SELECT made.value || '.' || pragma_table_info.name FROM json_each(?) AS made, pragma_table_info(made.value)",
  );
  const present = new Set(columnsOf.pluck().all(JSON.stringify(TABLES.map(({ name }) => name))));
  const missing = TABLES.flatMap(({ name: table, columns }) =>
    Object.entries(columns).map(([column, definition]) => ({ table, column, definition })),
  ).filter(({ table, column }) => !present.has(`${table}.${column}`));
  for (const { table, column, definition } of missing) {
    db.exec(`ALTER TABLE ${table} ADD COLUMN ${column} ${definition}`);
  }
  return missing.map(({ table, column }) => `${table}.${column}`);
}

/**
 * What several updated terminals did to one transfer or one delivery adds up. The version before knew that only of the
 * last one that it heard, and counted goods twice that two had unpacked: those events are followed once more.
 */
function hearSharedErrandsAnew(db: Database) {
  const hearAnew = 'UPDATE core_events SET passed_over = 1 WHERE aggregate_id';
  db.exec(`${hearAnew} IN (SELECT sale_id FROM core_sales WHERE ${SALE_UNDELIVERED} AND ${holds('handovers')})
    AND type = 'SaleDelivered'`);
  const transfers = db.prepare<[], { tenant_id: string; transfer_id: string }>(
    `SELECT tenant_id, transfer_id FROM core_transfers WHERE ${holds('exits')}`,
  );
  const paper = db.prepare<[string]>(`${hearAnew} = ?`);
  const goods = db.prepare<[string, string]>(`${hearAnew} IN (
    SELECT movement_id FROM core_stock_movements WHERE tenant_id = ? AND ${SOURCE_OF} = ? AND ${holds('offRoad')})`);
  for (const { tenant_id: tenantId, transfer_id: transferId } of transfers.all()) {
    paper.run(transferId);
    goods.run(tenantId, transferId);
  }
}

const INVOICE_IDENTITY = 'uq_core_supplier_invoices_identity';

/** Earlier versions counted cancelled invoices too: their index goes, and the right one is made with the others. */
function dropOldInvoiceIdentity(db: Database) {
  const made = db
    .prepare<[string], string>('SELECT sql FROM sqlite_schema WHERE name = ?')
    .pluck()
    .get(INVOICE_IDENTITY);
  if (made && !made.endsWith(supplierInvoices.indexes?.[INVOICE_IDENTITY] ?? '')) {
    db.exec(`DROP INDEX ${INVOICE_IDENTITY}`);
  }
}

/** Brings the tables of any earlier version up to date, wholly or not at all: what is missing tells what is to be done. */
export const migrate = (db: Database) =>
  db.transaction(() => {
    const added = addMissingColumns(db);
    if (added.includes('core_events.passed_over')) hearSharedErrandsAnew(db);
    dropOldInvoiceIdentity(db);
  })();
