import { isRoleCode, roleReaches } from '../../../../core/domain/roles';
import { siteOf } from '../../../../core/domain/settings/sites';
import type { Asynchronous } from '../../../../core/types/operations/form';
import type { TerminalOperations } from '../../../../core/types/operations/terminal';
import { setTerminalLocation } from '../bound-location';
import type { CoreService } from '../core-service';
import { ofTerminal } from '../forms';
import {
  authorizeBySupervisor,
  listAuthorizers,
  lockWorker,
  openCashOwnedByOther,
  signInWorker,
  signOutWorker,
} from '../shift';

export const terminal = (service: CoreService): Asynchronous<TerminalOperations> => ({
  initialize: () => service.initialize(),
  getState: async () => service.getSnapshot(),
  /** The built-in operator's role. Only an administrator on shift may hand out an administrator's. */
  async setRole(role) {
    if (!isRoleCode(role)) throw new Error('Ese rol no existe.');
    await service.commandActor();
    if (!roleReaches('supervisor', role) && service.activeWorker?.role !== 'admin') {
      throw new Error('Para ese rol hace falta que un administrador inicie turno.');
    }
    service.currentRole = role;
    service.emit();
  },
  signInWorker: ofTerminal(service, signInWorker),
  authorizeBySupervisor: ofTerminal(service, authorizeBySupervisor),
  listAuthorizers: ofTerminal(service, listAuthorizers),
  signOutWorker: ofTerminal(service, signOutWorker),
  lockWorker: ofTerminal(service, lockWorker),
  cashTakeover: async () => (service.activeWorker ? openCashOwnedByOther(service, service.activeWorker.userId) : null),
  getTerminalLocationId: async () => service.locationId,
  setTerminalLocation: ofTerminal(service, setTerminalLocation),
  getAllowedLocations: async () => service.workerLocs(),
  async getTerminalSiteId() {
    if (!service.locationId) return '';
    const location = await service.requireContext().readModelStore.getLocationById(service.locationId);
    return location ? siteOf(location) : service.locationId;
  },
  currentTerminalLabel: async (terminalId = service.terminalId) => service.terminalLabel(terminalId),
});
