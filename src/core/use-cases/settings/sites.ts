import { DomainError } from '../../domain/domain-error';
import { editedFields, enteredFields, GENESIS_TIME } from '../../domain/events';
import { requireMinimumRole } from '../../domain/roles';
import { PROVISIONING_USER_ID, provisioningActor } from '../../domain/settings/operators';
import {
  activateSiteModel,
  buildSiteModel,
  deactivateSiteModel,
  restockSources,
  siteOf,
  updateSiteModel,
} from '../../domain/settings/sites';
import { isSystemLocation, normalizeCode } from '../../domain/stock/location-model';
import type { Actor, CommandBase } from '../../types/actor';
import type { CoreContext } from '../../types/context';
import type { EventContents, EventType } from '../../types/event-contents';
import type { DomainEvent } from '../../types/events';
import type { LocationReadModel } from '../../types/locations';
import type {
  AssignLocationToSiteCommand,
  CreateSiteCommand,
  RestockConfigInput,
  SiteCommand,
  SiteReadModel,
  UpdateSiteCommand,
} from '../../types/sites';
import { newEvent, ownRecord, record, runCommand } from '../frame';

const siteEvent = <Type extends EventType<'site'>>(
  core: CoreContext,
  command: CommandBase,
  type: Type,
  siteId: string,
  payload: EventContents['site'][Type],
) => newEvent(core, command, { aggregateId: siteId, aggregateType: 'site', type, payload });

const siteAssignedEvent = (core: CoreContext, command: CommandBase, locationId: string, siteId: string) =>
  newEvent(core, command, {
    aggregateId: locationId,
    aggregateType: 'location',
    type: 'LocationSiteAssigned',
    payload: { locationId, siteId },
  });

const findSite = async (core: CoreContext, actor: Actor, siteId: string) =>
  ownRecord(await core.readModelStore.getSiteById(siteId), actor, 'No se encontró el local.');

async function refuseTakenCode(core: CoreContext, tenantId: string, code: string, siteId?: string) {
  const holder = await core.readModelStore.getSiteByCode(tenantId, code);
  if (holder && holder.siteId !== siteId) throw new DomainError(`Ya existe un local con el código "${code}".`);
}

export const listSites = (core: CoreContext, tenantId: string, includeInactive = false) =>
  core.readModelStore.listSites(tenantId, includeInactive);

export function createSite(core: CoreContext, command: CreateSiteCommand) {
  return runCommand(core, null, command, async () => {
    requireMinimumRole(command.actor, 'supervisor');
    const { tenantId } = command.actor;
    await refuseTakenCode(core, tenantId, normalizeCode(command.code));
    const siteId = core.idGenerator.nextId();
    // The shop floor is refilled from places of the same site, and a new site has no places yet.
    const site = buildSiteModel({ ...command, restock: undefined, tenantId, siteId, nowISO: core.clock.nowISO() });
    const created = siteEvent(core, command, 'SiteCreated', site.siteId, enteredFields(site));
    await record(core, [created], () => core.readModelStore.saveSite(site));
    return site;
  });
}

/** The shop floor and the warehouses that refill it must belong to the site and be active. */
async function requireRestockPlaces(core: CoreContext, site: SiteReadModel, restock: RestockConfigInput) {
  const places = restockSources(restock).map((locationId) => ({ locationId, label: 'El almacén del que se repone' }));
  for (const { locationId, label } of [...places, { locationId: restock.toLocationId, label: 'La tienda' }]) {
    const location = await core.readModelStore.getLocationById(locationId);
    if (!location || location.tenantId !== site.tenantId) throw new DomainError(`${label} no existe.`);
    if (siteOf(location) !== site.siteId) {
      throw new DomainError(`${label} tiene que ser una ubicación de este local.`);
    }
    if (!location.active) throw new DomainError(`${label} está desactivado.`);
  }
}

export function updateSite(core: CoreContext, command: UpdateSiteCommand) {
  return runCommand(core, null, command, async () => {
    requireMinimumRole(command.actor, 'supervisor');
    const site = await findSite(core, command.actor, command.siteId);
    const code = normalizeCode(command.code ?? '');
    if (code && code !== site.code) await refuseTakenCode(core, site.tenantId, code, site.siteId);
    const changed = updateSiteModel(site, { ...command, nowISO: core.clock.nowISO() });
    if (command.restock) await requireRestockPlaces(core, site, command.restock);
    const updated = siteEvent(core, command, 'SiteUpdated', site.siteId, {
      ...enteredFields(changed),
      transferMode: changed.transferMode ?? null,
      restock: changed.restock ?? null,
      yape: changed.yape ?? null,
      changed: editedFields(site, changed),
    });
    await record(core, [updated], () => core.readModelStore.saveSite(changed));
    return changed;
  });
}

export function deactivateSite(core: CoreContext, command: SiteCommand) {
  return runCommand(core, null, command, async () => {
    requireMinimumRole(command.actor, 'supervisor');
    const site = await findSite(core, command.actor, command.siteId);
    const locations = await core.readModelStore.listLocations(site.tenantId);
    const held = locations.filter(({ siteId }) => siteId === site.siteId).length;
    if (held > 0) {
      const active = held === 1 ? '1 almacén activo' : `${held} almacenes activos`;
      throw new DomainError(`Ese local todavía tiene ${active}. Desactívalos o muévelos a otro local primero.`);
    }
    const changed = deactivateSiteModel(site, core.clock.nowISO());
    const event = siteEvent(core, command, 'SiteDeactivated', site.siteId, { siteId: site.siteId, active: false });
    await record(core, [event], () => core.readModelStore.saveSite(changed));
    return changed;
  });
}

export function activateSite(core: CoreContext, command: SiteCommand) {
  return runCommand(core, null, command, async () => {
    requireMinimumRole(command.actor, 'supervisor');
    const site = await findSite(core, command.actor, command.siteId);
    const changed = activateSiteModel(site, core.clock.nowISO());
    const event = siteEvent(core, command, 'SiteActivated', site.siteId, { siteId: site.siteId, active: true });
    await record(core, [event], () => core.readModelStore.saveSite(changed));
    return changed;
  });
}

export function assignLocationToSite(core: CoreContext, command: AssignLocationToSiteCommand) {
  return runCommand(core, null, command, async () => {
    const { actor, locationId, siteId } = command;
    requireMinimumRole(actor, 'supervisor');
    const location = ownRecord(
      await core.readModelStore.getLocationById(locationId),
      actor,
      'No se encontró el almacén.',
    );
    const site = await findSite(core, actor, siteId);
    if (!site.active) {
      throw new DomainError('Ese local está desactivado: reactívalo antes de mover un almacén adentro.');
    }
    return placeInSite(core, command, location, siteId);
  });
}

export async function placeInSite(
  core: CoreContext,
  command: CommandBase,
  location: LocationReadModel,
  siteId: string,
): Promise<LocationReadModel> {
  const placed = { ...location, siteId, updatedAt: core.clock.nowISO() };
  const event = siteAssignedEvent(core, command, location.locationId, siteId);
  await record(core, [event], () => core.readModelStore.saveLocation(placed));
  return placed;
}

/**
 * Two terminals may both give the same location a site. They must write the same event, so its id comes from the
 * location.
 */
const genesis = (event: DomainEvent, eventId: string): DomainEvent => ({
  ...event,
  eventId,
  idempotencyKey: eventId,
  deviceTs: GENESIS_TIME,
});

/**
 * Gives every location without a site the one with its code, or else a new site named after the location. Runs at every
 * start, since new locations, and those of older terminals, come without a site.
 */
export function ensureSitesForLocations(core: CoreContext, { tenantId }: { tenantId: string }) {
  return core.transactionManager.runInTransaction(async () => {
    const locations = await core.readModelStore.listLocations(tenantId, true);
    const sites = await core.readModelStore.listSites(tenantId, true);
    const byCode = new Map(sites.map((site) => [site.code, site]));
    const command: CommandBase = { actor: provisioningActor(tenantId), terminalId: PROVISIONING_USER_ID };

    for (const location of locations) {
      if (location.siteId || isSystemLocation(location)) continue;
      const { locationId } = location;
      const known = byCode.get(location.code);
      const site = known ?? buildSiteModel({ ...location, siteId: `site-${locationId}`, nowISO: location.createdAt });
      const events = [
        genesis(siteAssignedEvent(core, command, locationId, site.siteId), `genesis-site-link-${locationId}`),
      ];
      if (!known) {
        const created = siteEvent(core, command, 'SiteCreated', site.siteId, enteredFields(site));
        events.unshift(genesis(created, `genesis-site-${locationId}`));
        byCode.set(site.code, site);
        sites.push(site);
      }
      await record(core, events, async () => {
        if (!known) await core.readModelStore.saveSite(site);
        await core.readModelStore.saveLocation({ ...location, siteId: site.siteId });
      });
    }
    return sites;
  });
}
