import type { TerminalNames } from '../../../core/use-cases/documents/receipt-detail';
import type { CoreService } from './core-service';

/** The names of tills and workers as data: a thread beside the till can't ask for them one by one. */
export interface KnownNames {
  terminals: ReadonlyMap<string, string>;
  workers: ReadonlyMap<string, string>;
}

export function knownNames(service: CoreService): KnownNames {
  const { terminalId, emissionPoints, terminalLabels, cashierCache, cashierNames } = service;
  const terminalIds = [terminalId, ...terminalLabels.keys(), ...emissionPoints.map((point) => point.terminalId ?? '')];
  const cached = cashierCache.read().map(({ cashierId, name }) => [cashierId, name] as const);
  return {
    terminals: new Map(terminalIds.map((id) => [id, service.terminalLabel(id)])),
    workers: new Map([...cached, ...cashierNames]),
  };
}

export const namesFrom = ({ terminals, workers }: KnownNames): TerminalNames => ({
  terminalLabel: (terminalId) => terminals.get(terminalId) ?? terminalId,
  operatorName: (userId) => workers.get(userId),
});
