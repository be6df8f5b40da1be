import type { Database } from 'better-sqlite3';
import { AREAS } from '../../types/areas';
import type {
  EventStore,
  OperationIdempotencyStore,
  RevaluationAuditStore,
  SyncOutboxStore,
  SyncPullCursorStore,
  SyncQueue,
  TenantConfigStore,
} from '../../types/ports';
import type { DocumentCounters, ReadModelStore, TerminalReads } from '../../types/read-model-store';
import { catalogueRecords } from './catalogue';
import { ChangedAreas } from './changed-areas';
import { completedOperations } from './completed-operations';
import { createDerivedTable } from './derived-tables';
import { documentsById } from './documents';
import { type EventLogReads, eventLog } from './event-log';
import { createQuickIndexes } from './indexes';
import { inventoryRecords } from './inventory';
import { invoicedReceipts } from './invoiced-receipts';
import { migrate } from './migrations';
import { outbox, pullCursors } from './outbox';
import { placeRecords } from './places';
import { purchasingRecords } from './purchasing';
import { receivedProducts } from './received-products';
import { RecentChanges } from './recent-changes';
import * as tables from './record-tables';
import { records } from './records';
import { salesRecords } from './sales';
import { companyTables, createIndexes, createTables } from './schema';
import { Statements } from './statements';
import { tenantConfigStore } from './tenant-config';
import { unitMovements } from './unit-movements';

/** The terminal's only store: whatever one port writes, the others see at once, within the same transaction. */
export type SqliteCoreStore = EventStore &
  EventLogReads &
  SyncQueue &
  SyncOutboxStore &
  SyncPullCursorStore &
  OperationIdempotencyStore &
  Required<TenantConfigStore> &
  ReadModelStore &
  TerminalReads & { areas: ChangedAreas; eraseRecords(tenantId: string): void };

/** Brings the file up to date first, and fails if that isn't possible. */
export function createSqliteCoreStore(db: Database): SqliteCoreStore {
  const isNew = db.prepare('SELECT 1 FROM sqlite_schema').get() === undefined;
  // Written one by one, a new file's hundred tables and indexes keep a slow disk busy for half a minute.
  if (isNew) db.transaction(bringUpToDate)(db);
  else bringUpToDate(db);
  return storeOn(db);
}

function bringUpToDate(db: Database) {
  createTables(db);
  migrate(db);
  createIndexes(db);
  for (const table of [receivedProducts, invoicedReceipts, unitMovements]) createDerivedTable(db, table);
  createQuickIndexes(db);
}

/** The store of a file that is up to date. */
export function storeOn(db: Database): SqliteCoreStore {
  const sql = new Statements(db);
  const areas = new ChangedAreas();
  const productChanges = new RecentChanges();
  const stockChanges = new RecentChanges();
  return {
    areas,
    ...eventLog(sql, areas),
    ...outbox(sql),
    ...pullCursors(sql),
    ...completedOperations(sql),
    ...tenantConfigStore(sql),
    ...documentCounters(sql),
    ...revaluationAudit(sql),
    ...catalogueRecords(sql, productChanges),
    ...inventoryRecords(sql, stockChanges),
    ...salesRecords(sql),
    ...purchasingRecords(sql),
    ...placeRecords(sql),
    ...documentsById(sql),
    eraseRecords(tenantId) {
      for (const table of companyTables(db)) sql.run(`DELETE FROM "${table}" WHERE tenant_id = ?`, tenantId);
      productChanges.forgetAll();
      stockChanges.forgetAll();
      for (const area of AREAS) areas.touch(area);
    },
  };
}

function documentCounters(sql: Statements): DocumentCounters {
  return {
    async nextDocumentNumber(tenantId, docType, series) {
      const counter = [tenantId, docType, series] as const;
      sql.run(
        `INSERT INTO core_document_counters (tenant_id, doc_type, terminal_id, last_number) VALUES (?, ?, ?, 1)
         ON CONFLICT (tenant_id, doc_type, terminal_id) DO UPDATE SET last_number = last_number + 1`,
        ...counter,
      );
      // RETURNING would open a temporary file each time.
      const taken = sql.first<{ last_number: number }>(
        'SELECT last_number FROM core_document_counters WHERE tenant_id = ? AND doc_type = ? AND terminal_id = ?',
        ...counter,
      );
      if (!taken) throw new Error('The document counter gave no number.');
      return taken.last_number;
    },
    async observeDocumentNumber(tenantId, docType, series, number) {
      sql.run(
        `INSERT INTO core_document_counters (tenant_id, doc_type, terminal_id, last_number) VALUES (?, ?, ?, ?)
         ON CONFLICT (tenant_id, doc_type, terminal_id)
         DO UPDATE SET last_number = max(last_number, excluded.last_number)`,
        tenantId,
        docType,
        series,
        number,
      );
    },
  };
}

function revaluationAudit(sql: Statements): RevaluationAuditStore {
  const runs = records(sql, tables.revaluationRuns);
  const diffs = records(sql, tables.revaluationSaleDiffs);
  return {
    saveRevaluationRun: runs.save,
    listRevaluationRuns: runs.list('finished_at DESC'),
    appendRevaluationSaleDiffs: diffs.append,
    listRevaluationSaleDiffs: async (tenantId, runId) =>
      runId
        ? diffs.select('tenant_id = ? AND run_id = ? ORDER BY recorded_at DESC', tenantId, runId)
        : diffs.select('tenant_id = ? ORDER BY recorded_at DESC', tenantId),
  };
}
