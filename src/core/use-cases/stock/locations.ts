import { DomainError } from '../../domain/domain-error';
import { editedFields, enteredFields } from '../../domain/events';
import { requireMinimumRole } from '../../domain/roles';
import { roundQuantity } from '../../domain/rounding';
import { isInvoicingOnly } from '../../domain/settings/operation-mode';
import { provisioningActor } from '../../domain/settings/operators';
import {
  activateLocationModel,
  buildLocationModel,
  deactivateLocationModel,
  isSystemLocation,
  normalizeCode,
  updateLocationModel,
} from '../../domain/stock/location-model';
import type { CoreContext } from '../../types/context';
import type {
  CreateLocationCommand,
  LocationCommand,
  LocationReadModel,
  UpdateLocationCommand,
} from '../../types/locations';
import { ownRecord, recordSaver, runCommand } from '../frame';

const saveLocation = recordSaver('location', 'locationId', (store, saved: LocationReadModel) =>
  store.saveLocation(saved),
);

const PRINCIPAL_CODE = 'PRINCIPAL';

/**
 * Without the site and the initial load, which have events of their own: somebody who renames a location may not have
 * heard yet that they changed.
 */
function describedFields(location: LocationReadModel) {
  const { siteId, initialLoad, ...described } = enteredFields(location);
  return described;
}

const findLocation = async (core: CoreContext, command: LocationCommand, whenMissing = 'No se encontró el almacén.') =>
  ownRecord(await core.readModelStore.getLocationById(command.locationId), command.actor, whenMissing);

export const listLocations = (core: CoreContext, tenantId: string, includeInactive = false) =>
  core.readModelStore.listLocations(tenantId, includeInactive);

/** Locations that the system makes by itself have a fixed id, so that every terminal makes the same one. */
export function createLocation(core: CoreContext, command: CreateLocationCommand, fixedId?: string) {
  return runCommand(core, null, command, async () => {
    requireMinimumRole(command.actor, 'supervisor');
    const { tenantId } = command.actor;
    if (await core.readModelStore.getLocationByCode(tenantId, command.code)) {
      throw new DomainError(`Ya existe un almacén con el código "${command.code}".`);
    }
    const locationId = fixedId ?? core.idGenerator.nextId();
    const location = buildLocationModel({ ...command, tenantId, locationId, nowISO: core.clock.nowISO() });
    return saveLocation(core, command, 'LocationCreated', location, describedFields(location));
  });
}

export function updateLocation(core: CoreContext, command: UpdateLocationCommand) {
  return runCommand(core, null, command, async () => {
    requireMinimumRole(command.actor, 'supervisor');
    const location = await findLocation(core, command);
    const code = normalizeCode(command.code ?? '');
    if (code && code !== location.code) {
      const holder = await core.readModelStore.getLocationByCode(location.tenantId, code);
      if (holder && holder.locationId !== location.locationId) {
        throw new DomainError(`Ya existe un almacén con el código "${code}".`);
      }
    }
    const changed = updateLocationModel(location, { ...command, nowISO: core.clock.nowISO() });
    return saveLocation(core, command, 'LocationUpdated', changed, {
      ...describedFields(changed),
      changed: editedFields(location, changed),
    });
  });
}

export function deactivateLocation(core: CoreContext, command: LocationCommand) {
  return runCommand(core, null, command, async () => {
    requireMinimumRole(command.actor, 'supervisor');
    const location = await findLocation(core, command);
    const balances = await core.readModelStore.listStockBalancesByLocation(location.tenantId, location.locationId);
    const units = roundQuantity(balances.reduce((sum, { quantity }) => sum + Math.max(0, quantity), 0));
    if (units > 0) {
      throw new DomainError(
        `No puedes desactivar el almacén "${location.name}": tiene ${units} unidad(es) en stock. ` +
          'Transfiérelas a otro almacén o ajústalas (merma) antes de desactivar.',
      );
    }
    const changed = deactivateLocationModel(location, core.clock.nowISO());
    return saveLocation(core, command, 'LocationDeactivated', changed, { locationId: changed.locationId });
  });
}

export function activateLocation(core: CoreContext, command: LocationCommand) {
  return runCommand(core, null, command, async () => {
    requireMinimumRole(command.actor, 'supervisor');
    const changed = activateLocationModel(await findLocation(core, command), core.clock.nowISO());
    return saveLocation(core, command, 'LocationActivated', changed, { locationId: changed.locationId });
  });
}

/** From here on, differences at the location go through physical counts only. */
export function closeInitialLoad(core: CoreContext, command: LocationCommand) {
  return runCommand(core, null, command, async () => {
    requireMinimumRole(command.actor, 'supervisor');
    const location = await findLocation(core, command, 'Almacén no encontrado para este negocio.');
    const nowISO = core.clock.nowISO();
    const initialLoad = { closedAt: nowISO, closedBy: command.actor.userId };
    const changed: LocationReadModel = { ...location, initialLoad, updatedAt: nowISO };
    return saveLocation(core, command, 'LocationInitialLoadSet', changed, {
      locationId: changed.locationId,
      initialLoad,
    });
  });
}

export function reopenInitialLoad(core: CoreContext, command: LocationCommand) {
  return runCommand(core, null, command, async () => {
    requireMinimumRole(command.actor, 'admin');
    const location = await findLocation(core, command, 'Almacén no encontrado para este negocio.');
    const { initialLoad: _closed, ...open } = location;
    const changed: LocationReadModel = { ...open, updatedAt: core.clock.nowISO() };
    return saveLocation(core, command, 'LocationInitialLoadSet', changed, {
      locationId: changed.locationId,
      initialLoad: null,
    });
  });
}

export const principalLocationId = (tenantId: string) => `${tenantId}:principal`;

/** A business that only invoices keeps no stock, yet its sales need one place to be made from. */
export function ensureInvoicingLocation(core: CoreContext, tenantId: string, terminalId: string) {
  const command = { actor: provisioningActor(tenantId), terminalId };
  return runCommand(core, null, command, async () => {
    if (!isInvoicingOnly(await core.tenantConfigStore.getByTenantId(tenantId))) return null;
    const locationId = principalLocationId(tenantId);
    const locations = await core.readModelStore.listLocations(tenantId, true);
    const served = locations.some(
      (location) =>
        (location.active && !isSystemLocation(location)) ||
        location.locationId === locationId ||
        location.code === PRINCIPAL_CODE,
    );
    if (served) return null;
    return createLocation(core, { ...command, code: PRINCIPAL_CODE, name: 'Principal', type: 'store' }, locationId);
  });
}
