import type { Database } from 'better-sqlite3';
import { STATUS_OF } from './indexes';
import { indexStatements, type Table, tableStatement } from './table';

const text = 'TEXT NOT NULL';

/**
 * Which receipt brought which product, and where it was stored: that lies in the receipts' lines, where no index
 * reaches. It follows from the receipts alone.
 */
const receivedProducts: Table = {
  name: 'core_received_products',
  columns: {
    tenant_id: text,
    purchase_id: text,
    product_id: text,
    location_id: text,
    /** Null while the goods haven't arrived. */
    arrived_at: 'TEXT',
  },
  key: ['purchase_id', 'product_id', 'location_id'],
  indexes: { idx_core_received_products_product: '(tenant_id, product_id, arrived_at)' },
};

/** A damaged receipt is left out. */
const NOTE = `
  INSERT INTO core_received_products
  SELECT DISTINCT tenant_id, purchase_id, item.value ->> 'productId',
    coalesce(nullif(item.value ->> 'locationId', ''), model_json ->> 'locationId', ''),
    CASE WHEN ${STATUS_OF} NOT IN ('draft', 'cancelled') THEN coalesce(model_json ->> 'receivedAt', created_at) END
  FROM core_purchases, json_each(CASE WHEN json_valid(model_json) THEN model_json ELSE '{}' END, '$.items') AS item
  WHERE item.value ->> 'productId' IS NOT NULL`;

/** The file itself notes what is saved, also by a version of the program that knows nothing of it. */
const TRIGGERS = `
  CREATE TRIGGER note_added_receipt AFTER INSERT ON core_purchases
  BEGIN
    ${NOTE} AND purchase_id = NEW.purchase_id;
  END;
  CREATE TRIGGER note_changed_receipt AFTER UPDATE ON core_purchases
  BEGIN
    DELETE FROM core_received_products WHERE purchase_id = NEW.purchase_id;
    ${NOTE} AND purchase_id = NEW.purchase_id;
  END`;

/** In a file of an earlier version it is filled from years of receipts, once: some seconds in a large shop. */
export function createReceivedProducts(db: Database) {
  if (db.prepare("SELECT 1 FROM sqlite_schema WHERE name = 'note_changed_receipt'").get()) return;
  const drop = 'DROP TABLE IF EXISTS core_received_products';
  const make = [drop, tableStatement(receivedProducts), NOTE, ...indexStatements(receivedProducts), TRIGGERS];
  db.transaction(() => db.exec(make.join(';')))();
}

/** The receipts of products whose ids come as a JSON list. */
export const RECEIPTS_OF_PRODUCTS = `
  SELECT purchase_id FROM core_received_products
  WHERE tenant_id = ? AND product_id IN (SELECT value FROM json_each(?))`;

/** The receipt of a product's latest arrival in one of the places, which come as a JSON list. */
export const LATEST_ARRIVAL = `
  SELECT purchase_id FROM core_received_products AS arrival JOIN core_purchases USING (purchase_id)
  WHERE arrival.tenant_id = ? AND product_id = ? AND arrived_at IS NOT NULL
    AND location_id IN (SELECT value FROM json_each(?))
  ORDER BY arrived_at DESC, created_at DESC LIMIT 1`;
