import type { Database } from 'better-sqlite3';
import { holds, SALE_UNDELIVERED, SOURCE_OF, TRANSFER_MOVEMENT } from './indexes';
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
 * What several people did to one paper adds up, and what two of them did counts once. The version before kept only the
 * step that it heard last, and counted both: those events are followed once more.
 */
function hearSharedErrandsAnew(db: Database) {
  const hearAnew = 'UPDATE core_events SET passed_over = 1 WHERE aggregate_id';
  const offRoad = `core_stock_movements WHERE ${TRANSFER_MOVEMENT} AND ${holds('offRoad')}`;
  const underWay = "core_transfers WHERE status IN ('shipped', 'partially_received')";
  const registered = `core_adjustments WHERE ${holds('registrationId')}`;
  db.exec(`${hearAnew} IN (SELECT sale_id FROM core_sales WHERE ${SALE_UNDELIVERED}) AND type = 'SaleDelivered'`);
  db.exec(`${hearAnew} IN (SELECT adjustment_id FROM ${registered}) AND type = 'AdjustmentSaved'`);
  db.exec(`${hearAnew} IN (SELECT transfer_id FROM ${underWay} UNION SELECT ${SOURCE_OF} FROM ${offRoad})`);
  db.exec(`${hearAnew} IN (SELECT movement_id FROM ${offRoad})`);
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
