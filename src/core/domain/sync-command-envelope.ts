/** A command on its way from a terminal to the program that processes it. */
export interface SyncCommandEnvelope {
  tenantId: string;
  terminalId: string;
  actorId: string;
  commandType: string;
  meta: {
    operationId: string;
    requestSchemaVersion: string;
    sentAt: string;
  };
}

type Incomplete = Partial<Omit<SyncCommandEnvelope, 'meta'>> & { meta?: Partial<SyncCommandEnvelope['meta']> };

/** Refuses an envelope that doesn't say whose command it is, from where and which. */
export function validateSyncCommandEnvelope(envelope: Incomplete): asserts envelope is SyncCommandEnvelope {
  const { tenantId, terminalId, actorId, commandType, meta } = envelope;
  const required = {
    tenantId,
    terminalId,
    actorId,
    commandType,
    'meta.operationId': meta?.operationId,
    'meta.requestSchemaVersion': meta?.requestSchemaVersion,
    'meta.sentAt': meta?.sentAt,
  };
  for (const [field, value] of Object.entries(required)) {
    if (!value?.trim()) throw new Error(`${field} is required.`);
  }
}
