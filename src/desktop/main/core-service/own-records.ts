import * as recordTables from '../../../core/adapters/sqlite/record-tables';
import { isRecord } from '../../../core/domain/kinds';
import type { CoreService } from './core-service';

/**
 * Every table of records, with a pattern for the fields that hold their ids. For suppliers it fits `supplierId`,
 * `preferredSupplierId` and `supplierIds`.
 */
const KINDS = Object.values(recordTables)
  .filter(({ key }) => key.length === 1)
  .map(({ name: table, key: [column = ''] }) => {
    const field = column.replace(/_./g, (letter) => letter.charAt(1).toUpperCase());
    const later = field.charAt(0).toUpperCase() + field.slice(1);
    return { table, column, names: new RegExp(`(?:^${field}|${later})s?$`) };
  });

/**
 * Refuses a request that names a record of another company. A terminal's file holds several companies, and a tab may
 * still be open that shows the other one. This also holds for ids that a command would only store.
 */
export function requireOwnRecords({ sqlite, tenantId }: CoreService, request: object) {
  const named = new Map<string, Set<string>>();
  collectIds(request, '', named);
  for (const { table, column, names } of KINDS) {
    const ids = [...named].flatMap(([field, found]) => (names.test(field) ? [...found] : []));
    if (ids.length === 0) continue;
    const foreign = sqlite?.db
      .prepare(`SELECT 1 FROM ${table} WHERE ${column} IN (SELECT value FROM json_each(?)) AND tenant_id <> ?`)
      .get(JSON.stringify(ids), tenantId);
    if (foreign) throw new Error('Eso no es de este negocio: ciérralo y vuelve a elegirlo.');
  }
}

function collectIds(value: unknown, field: string, named: Map<string, Set<string>>) {
  if (typeof value === 'string') {
    if (/Ids?$/.test(field)) named.set(field, (named.get(field) ?? new Set()).add(value));
  } else if (Array.isArray(value)) {
    for (const item of value) collectIds(item, field, named);
  } else if (isRecord(value)) {
    for (const [name, content] of Object.entries(value)) collectIds(content, name, named);
  }
}
