import { emparejarJornadas } from '../../../../core/domain/settings/attendance';
import type { Asynchronous } from '../../../../core/types/operations/form';
import type { WorkersOperations } from '../../../../core/types/operations/workers';
import {
  changeMyPin,
  createCashier,
  habilitarCashierHoy,
  listCashiers,
  listKnownCashiers,
  resetCashierPassword,
  setCashierEmail,
  setCashierHorario,
  setCashierLocations,
  setCashierPermissions,
  setCashierPin,
  setCashierPriceLimit,
  setCashierRole,
} from '../cashier-admin';
import type { CoreService } from '../core-service';
import { ofTerminal } from '../forms';

export const workers = (service: CoreService): Asynchronous<WorkersOperations> => ({
  listCashiers: ofTerminal(service, listCashiers),
  listKnownCashiers: async () => listKnownCashiers(service),
  createCashier: ofTerminal(service, createCashier),
  setCashierRole: ofTerminal(service, setCashierRole),
  setCashierEmail: ofTerminal(service, setCashierEmail),
  setCashierLocations: ofTerminal(service, setCashierLocations),
  setCashierPermissions: ofTerminal(service, setCashierPermissions),
  setCashierPriceLimit: ofTerminal(service, setCashierPriceLimit),
  setCashierHorario: ofTerminal(service, setCashierHorario),
  habilitarCashierHoy: ofTerminal(service, habilitarCashierHoy),
  setCashierPin: ofTerminal(service, setCashierPin),
  resetCashierPassword: ofTerminal(service, resetCashierPassword),
  changeMyPin: ofTerminal(service, changeMyPin),
  async listWorkSessions() {
    return service.sqlite
      ? emparejarJornadas(await service.sqlite.eventStore.listAttendanceEvents(service.tenantId))
      : [];
  },
});
