import type { Database } from 'better-sqlite3';
import { supplierInvoices } from './record-tables';
import { columnDefinition } from './schema';

const INVOICE_IDENTITY = 'uq_core_supplier_invoices_identity';

/** Columns that files of earlier versions may lack, in the order in which they came. New ones go to the end. */
const ADDED_COLUMNS = `
  core_products.gtin
  core_tenant_config.category_code_generation
  core_events.schema_version
  core_tenant_config.business_profile
  core_tenant_config.sale_negative_policy
  core_tenant_config.transfer_mode
  core_tenant_config.require_shift_login
  core_tenant_config.blind_cash_close
  core_tenant_config.purchase_order_approval
  core_tenant_config.purchase_order_approval_threshold
  core_tenant_config.transfer_receipt_mode
  core_tenant_config.invoice_match_tolerance_pct
  core_tenant_config.invoice_match_tolerance_amount
  core_tenant_config.default_receive_location_id
  core_tenant_config.invoice_match_three_way
  core_tenant_config.purchase_prices_include_igv
  core_tenant_config.sale_prices_include_igv
  core_tenant_config.freight_allocation_default
  core_tenant_config.demand_planning
  core_tenant_config.receipt_approval_mode
  core_tenant_config.return_window_days
  core_tenant_config.return_approval_threshold
  core_tenant_config.price_override_policy
  core_tenant_config.price_list_override
  core_tenant_config.time_zone
  core_tenant_config.price_override_max_discount_pct
  core_tenant_config.block_sale_below_cost
  core_tenant_config.credit_term_days
  core_tenant_config.product_name_template
  core_tenant_config.nav_access
  core_tenant_config.restocking_fee_policy
  core_tenant_config.container_types
  core_tenant_config.emission_points
  core_tenant_config.customer_doc_threshold
  core_tenant_config.tax_regime
  core_tenant_config.detraction_threshold
  master_products.name_norm
  master_products.base_gtin
  master_products.pack_size
  master_products.rubro
  core_tenant_config.markdown_ladder
  core_tenant_config.practice_enabled
  core_tenant_config.sale_search_mode
  core_tenant_config.sale_delivery_mode
  core_tenant_config.layaway_days
  core_tenant_config.operation_mode
`;

function addColumn(qualifiedName: string) {
  const [table = '', column = ''] = qualifiedName.split('.');
  return `ALTER TABLE ${table} ADD COLUMN ${column} ${columnDefinition(table, column)}`;
}

const columnsAdded = ADDED_COLUMNS.trim().split(/\s+/).map(addColumn);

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

/**
 * Brings a file of any earlier version up to date. The file holds no version: each column is added on its own at every
 * start, and finding it there means that it has come before.
 */
export function migrate(db: Database) {
  for (const statement of columnsAdded) {
    try {
      db.exec(statement);
    } catch (error) {
      if (!(error instanceof Error) || !error.message.includes('duplicate column')) throw error;
    }
  }
  dropOldInvoiceIdentity(db);
}
