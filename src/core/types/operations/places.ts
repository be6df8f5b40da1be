import type { CreateLocationCommand, LocationReadModel, UpdateLocationCommand } from '../locations';
import type { CreateSiteCommand, SiteReadModel, UpdateSiteCommand } from '../sites';
import type { PackingTable, Request } from './form';

/** The company's sites and the warehouses and shop floors in them. */
export interface PlacesOperations {
  listLocations(includeInactive?: boolean): LocationReadModel[];
  createLocation(location: Request<CreateLocationCommand>): LocationReadModel;
  updateLocation(changes: Request<UpdateLocationCommand>): LocationReadModel;
  deactivateLocation(locationId: string): void;
  activateLocation(locationId: string): void;
  listSites(includeInactive?: boolean): SiteReadModel[];
  createSite(site: Request<CreateSiteCommand>): SiteReadModel;
  updateSite(changes: Request<UpdateSiteCommand>): SiteReadModel;
  deactivateSite(siteId: string): SiteReadModel;
  activateSite(siteId: string): SiteReadModel;
  assignLocationToSite(locationId: string, siteId: string): LocationReadModel;
}

export const placesOperations: PackingTable<PlacesOperations> = {
  listLocations: 'given',
  createLocation: 'given',
  updateLocation: 'given',
  deactivateLocation: 'given',
  activateLocation: 'given',
  listSites: 'given',
  createSite: 'given',
  updateSite: 'given',
  deactivateSite: 'given',
  activateSite: 'given',
  assignLocationToSite: ['locationId', 'siteId'],
};
