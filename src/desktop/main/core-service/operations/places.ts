import type { Asynchronous } from '../../../../core/types/operations/form';
import type { PlacesOperations } from '../../../../core/types/operations/places';
import {
  activateSite,
  assignLocationToSite,
  createSite,
  deactivateSite,
  ensureSitesForLocations,
  listSites,
  updateSite,
} from '../../../../core/use-cases/settings/sites';
import {
  activateLocation,
  createLocation,
  deactivateLocation,
  listLocations,
  updateLocation,
} from '../../../../core/use-cases/stock/locations';
import { bindFirstLocation } from '../bound-location';
import type { CoreService } from '../core-service';
import { command, idCommand, raising, signed, silent, tenantQuery } from '../forms';

export const places = (service: CoreService): Asynchronous<PlacesOperations> => ({
  listLocations: tenantQuery(service, listLocations),
  async createLocation(request) {
    const core = service.requireContext();
    const command = await signed(service, request);
    const location = await core.transactionManager.runInTransaction(async () => {
      const created = await createLocation(core, command);
      await ensureSitesForLocations(core, { tenantId: created.tenantId });
      return (await core.readModelStore.getLocationById(created.locationId)) ?? created;
    });
    bindFirstLocation(service, location);
    return location;
  },
  updateLocation: command(service, updateLocation),
  deactivateLocation: silent(idCommand(service, 'locationId', deactivateLocation)),
  activateLocation: silent(idCommand(service, 'locationId', activateLocation)),
  listSites: tenantQuery(service, listSites),
  createSite: command(service, createSite),
  updateSite: command(service, updateSite),
  deactivateSite: idCommand(service, 'siteId', deactivateSite),
  activateSite: idCommand(service, 'siteId', activateSite),
  assignLocationToSite: raising(service, async (locationId, siteId) =>
    assignLocationToSite(service.requireContext(), await signed(service, { locationId, siteId })),
  ),
});
