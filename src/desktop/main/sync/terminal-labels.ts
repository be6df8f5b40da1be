import { join } from 'node:path';
import { isRecord, isText } from '../../../core/domain/kinds';
import { askBackend } from '../core-service/backend';
import type { CoreService } from '../core-service/core-service';
import { readJsonFile, writeJsonFile } from '../core-service/json-file';
import type { BackendConnection } from '../core-service/terminal-settings';

/* The names that the company gave its tills, so that a ticket from another till can show where it is from. */

const fileOf = ({ userDataDir }: CoreService) => join(userDataDir, 'cajas.json');

function takeLabels({ terminalLabels }: CoreService, received: unknown[]) {
  terminalLabels.clear();
  for (const { terminalId, label } of received.filter(isRecord)) {
    if (typeof terminalId === 'string' && isText(label)) terminalLabels.set(terminalId, label);
  }
}

export function readTerminalLabels(service: CoreService) {
  const file = readJsonFile(fileOf(service));
  if (file.state === 'read' && Array.isArray(file.value)) takeLabels(service, file.value);
}

export async function refrescarNombresDeCajas(service: CoreService, connection: BackendConnection) {
  try {
    const answer = await askBackend(connection, '/v1/tenant/terminals');
    const body: unknown = answer.ok ? await answer.json() : null;
    if (!isRecord(body) || !Array.isArray(body.terminals)) return;
    takeLabels(service, body.terminals);
    writeJsonFile(fileOf(service), body.terminals);
  } catch {
    // The names that the terminal knows stay.
  }
}
