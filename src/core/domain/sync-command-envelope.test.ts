import { expect, it } from 'vitest';
import { validateSyncCommandEnvelope } from './sync-command-envelope';

const identity = { tenantId: 't1', terminalId: 'caja-1', actorId: 'ana' };
const meta = { operationId: 'op-1', requestSchemaVersion: '1', sentAt: '2026-01-01T00:00:00.000Z' };

it('names the first field that an envelope lacks', () => {
  expect(() => validateSyncCommandEnvelope({ ...identity, commandType: 'sale.create', meta })).not.toThrow();
  expect(() => validateSyncCommandEnvelope({ ...identity, commandType: '   ' })).toThrow('commandType is required.');
  expect(() => validateSyncCommandEnvelope({ ...identity, commandType: 'sale.create' })).toThrow(
    'meta.operationId is required.',
  );
});
