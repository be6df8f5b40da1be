import type { CommandBase } from './actor';

/** The last two are the system's own: goods on the road between sites, and a site's damaged goods. */
export type LocationType = 'warehouse' | 'store' | 'cash_desk' | 'transit' | 'damaged';

/** Present once the period in which opening stock is entered has ended. */
export interface InitialLoadMark {
  closedAt: string;
  closedBy: string;
}

/** A place where stock is held and counted; users call each one an "almacén", whatever its type. */
export interface LocationReadModel {
  tenantId: string;
  locationId: string;
  /** Upper case; unique within the business, inactive locations included. */
  code: string;
  name: string;
  type: LocationType;
  active: boolean;
  createdAt: string;
  updatedAt: string;
  address?: string;
  ubigeo?: string;
  /** Registered with the tax authority. */
  establishmentCode?: string;
  /** Absent: the location is a site of its own. */
  siteId?: string;
  initialLoad?: InitialLoadMark;
}

/** What users enter of a location. */
export interface LocationFields {
  code: string;
  name: string;
  type: LocationType;
  address?: string;
  ubigeo?: string;
  establishmentCode?: string;
}

export type CreateLocationCommand = CommandBase & LocationFields;

/** Absent fields stay; an empty address, ubigeo or establishment code removes the stored one. */
export type UpdateLocationCommand = CommandBase & Partial<LocationFields> & { locationId: string };

/** Deactivates or reactivates a location, or closes or reopens its initial load. */
export interface LocationCommand extends CommandBase {
  locationId: string;
}
