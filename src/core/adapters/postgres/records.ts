import { normalizeCode } from '../../domain/stock/location-model';
import type { Statements } from './statements';
import type { RecordTable, SqlValue } from './table';

/** "$1, $2, …" */
const places = (values: unknown[]) => values.map((_, position) => `$${position + 1}`).join(', ');

/** The operations that all kinds of records have. The files of each area name and combine them. */
export function records<Model extends object>(sql: Statements, table: RecordTable<Model>) {
  const { name, columns, key, kept } = table;
  const names = columns.map((column) => column.name);
  const insert = `INSERT INTO ${name} (${names.join(', ')}) VALUES (${places(names)}) ON CONFLICT (${key.join(', ')})`;
  const changes = names.filter((column) => !kept.includes(column)).map((column) => `${column} = EXCLUDED.${column}`);
  const upsert = `${insert} DO UPDATE SET ${changes.join(', ')}`;
  const insertNew = `${insert} DO NOTHING`;
  const selected = `SELECT ${names.join(', ')} FROM ${name} WHERE`;
  const byKey = key.map((column, position) => `${column} = $${position + 1}`).join(' AND ');
  const valuesOf = (record: Model) => columns.map((column) => column.valueOf(record));

  /** The records that a condition, with its order, selects. */
  const select = async (conditionAndOrder: string, ...values: SqlValue[]) =>
    (await sql.rows<Record<string, unknown>>(`${selected} ${conditionAndOrder}`, ...values)).map(table.read);
  const first = async (conditionAndOrder: string, ...values: SqlValue[]) =>
    (await select(`${conditionAndOrder} LIMIT 1`, ...values))[0] ?? null;

  return {
    select,
    first,
    /** Makes a function that selects by this condition. Its arguments are the values of `$1`, `$2` … */
    where:
      <Values extends SqlValue[]>(conditionAndOrder: string) =>
      (...values: Values) =>
        select(conditionAndOrder, ...values),
    /** The tenant's records. */
    list: (order: string) => (tenantId: string) => select(`tenant_id = $1 ORDER BY ${order}`, tenantId),
    /** Oldest first; with an owner (a customer, a supplier) only theirs. */
    listOf: (ownerColumn: string) => (tenantId: string, ownerId?: string) =>
      ownerId
        ? select(`tenant_id = $1 AND ${ownerColumn} = $2 ORDER BY created_at`, tenantId, ownerId)
        : select('tenant_id = $1 ORDER BY created_at', tenantId),
    get: (...keyValues: string[]) => first(byKey, ...keyValues),
    /**
     * In the order of the ids: an id without a record is skipped, and one that is named twice gives its record twice.
     */
    async byIds(ids: readonly string[]) {
      if (ids.length === 0) return [];
      const rows = await sql.rows<Record<string, unknown>>(`${selected} ${key[0]} = ANY($1)`, ids);
      const found = new Map(rows.map((row) => [row[key[0] ?? ''], table.read(row)]));
      return ids.map((id) => found.get(id)).filter((record) => record !== undefined);
    },
    async save(record: Model) {
      await sql.run(upsert, ...valuesOf(record));
    },
    /** For records that never change: one already stored stays as it is. */
    async append(added: Model[]) {
      for (const record of added) await sql.run(insertNew, ...valuesOf(record));
    },
  };
}

/** Records with a code and an active flag. A code is found however it was typed, " vip" for "VIP". */
export function codedRecords<Model extends object>(
  sql: Statements,
  table: RecordTable<Model>,
  {
    codeColumn = 'code',
    normalize = normalizeCode,
  }: { codeColumn?: string; normalize?: (code: string) => string } = {},
) {
  const all = records(sql, table);
  return {
    ...all,
    getByCode: (tenantId: string, code: string) =>
      all.first(`tenant_id = $1 AND ${codeColumn} = $2`, tenantId, normalize(code)),
    /** Inactive ones only when asked for. */
    listActive: (tenantId: string, includeInactive = false) =>
      all.select('tenant_id = $1 AND ($2::boolean OR active) ORDER BY name', tenantId, includeInactive),
  };
}
