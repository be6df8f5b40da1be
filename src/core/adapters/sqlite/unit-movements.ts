import { type DerivedTable, listIn } from './derived-tables';

const text = 'TEXT NOT NULL';

/** Which movement moved which unit with a serial number. */
export const unitMovements: DerivedTable = {
  name: 'core_unit_movements',
  columns: { tenant_id: text, movement_id: text, product_id: text, serial_number: text },
  key: ['movement_id', 'serial_number'],
  indexes: { idx_core_unit_movements_unit: '(tenant_id, product_id, serial_number)' },
  record: 'movement',
  recordId: 'movement_id',
  recordTable: 'core_stock_movements',
  rows: `
    SELECT DISTINCT tenant_id, movement_id, model_json ->> 'productId', unit.value
    FROM core_stock_movements, ${listIn('serialNumbers')} AS unit
    WHERE unit.value IS NOT NULL`,
};

export const MOVEMENTS_OF_UNIT = `
  SELECT movement_id FROM core_unit_movements WHERE tenant_id = ? AND product_id = ? AND serial_number = ?`;
