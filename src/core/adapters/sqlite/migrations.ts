import type { Database } from 'better-sqlite3';
import { supplierInvoices } from './record-tables';
import { TABLES } from './schema';

/** Columns that have come since an earlier version made its tables. The file holds no version: they tell by themselves. */
function addMissingColumns(db: Database) {
  const columnsOf = db.prepare<[tables: string], string>(
    "SELECT made.value || '.' || pragma_table_info.name FROM json_each(?) AS made, pragma_table_info(made.value)",
  );
  const present = new Set(columnsOf.pluck().all(JSON.stringify(TABLES.map(({ name }) => name))));
  for (const { name: table, columns } of TABLES) {
    for (const [column, definition] of Object.entries(columns)) {
      if (!present.has(`${table}.${column}`)) db.exec(`ALTER TABLE ${table} ADD COLUMN ${column} ${definition}`);
    }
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

/** Brings the tables of any earlier version up to date. */
export function migrate(db: Database) {
  addMissingColumns(db);
  dropOldInvoiceIdentity(db);
}
