import type { CompletedOperation } from '../../types/events';
import type { OperationIdempotencyStore } from '../../types/ports';
import type { Statements } from './statements';

/** The first answer of a command with an operation id is the one that counts. */
export function completedOperations(sql: Statements): OperationIdempotencyStore {
  return {
    async getCompletedOperation(tenantId, deviceId, operationType, operationId): Promise<CompletedOperation | null> {
      const row = sql.first<{
        request_schema_version: string;
        request_fingerprint: string;
        result_json: string;
        executed_at: string;
      }>(
        `SELECT request_schema_version, request_fingerprint, result_json, executed_at FROM core_operation_idempotency
         WHERE tenant_id = ? AND device_id = ? AND operation_type = ? AND operation_id = ?`,
        tenantId,
        deviceId,
        operationType,
        operationId,
      );
      if (!row) return null;
      return {
        tenantId,
        deviceId,
        operationType,
        operationId,
        requestSchemaVersion: row.request_schema_version,
        requestFingerprint: row.request_fingerprint,
        result: JSON.parse(row.result_json),
        executedAt: row.executed_at,
      };
    },
    async saveCompletedOperation(operation) {
      sql.run(
        `INSERT INTO core_operation_idempotency (tenant_id, device_id, operation_type, operation_id,
           request_schema_version, request_fingerprint, result_json, executed_at)
         VALUES (?, ?, ?, ?, ?, ?, ?, ?) ON CONFLICT DO NOTHING`,
        operation.tenantId,
        operation.deviceId,
        operation.operationType,
        operation.operationId,
        operation.requestSchemaVersion,
        operation.requestFingerprint,
        JSON.stringify(operation.result ?? null),
        operation.executedAt,
      );
    },
  };
}
