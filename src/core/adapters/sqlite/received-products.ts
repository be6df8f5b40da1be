import { type DerivedTable, listIn } from './derived-tables';
import { STATUS_OF } from './indexes';

const text = 'TEXT NOT NULL';

/** Which reception brought which product, and where it was stored. */
export const receivedProducts: DerivedTable = {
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
  record: 'receipt',
  recordId: 'purchase_id',
  recordTable: 'core_purchases',
  rows: `
    SELECT DISTINCT tenant_id, purchase_id, item.value ->> 'productId',
      coalesce(nullif(item.value ->> 'locationId', ''), model_json ->> 'locationId', ''),
      CASE WHEN ${STATUS_OF} NOT IN ('draft', 'cancelled') THEN coalesce(model_json ->> 'receivedAt', created_at) END
    FROM core_purchases, ${listIn('items')} AS item
    WHERE item.value ->> 'productId' IS NOT NULL`,
};

/** The receptions of products whose ids come as a JSON list. */
export const RECEIPTS_OF_PRODUCTS = `
  SELECT purchase_id FROM core_received_products
  WHERE tenant_id = ? AND product_id IN (SELECT value FROM json_each(?))`;

/** The reception of a product's latest arrival in one of the places, which come as a JSON list. */
export const LATEST_ARRIVAL = `
  SELECT purchase_id FROM core_received_products AS arrival JOIN core_purchases USING (purchase_id)
  WHERE arrival.tenant_id = ? AND product_id = ? AND arrived_at IS NOT NULL
    AND location_id IN (SELECT value FROM json_each(?))
  ORDER BY arrived_at DESC, created_at DESC LIMIT 1`;
