import type { LocationFields, LocationReadModel, LocationType } from '../../types/locations';
import { DomainError } from '../domain-error';
import { optionalText, requiredText } from '../required-text';

export const LOCATION_TYPE_LABEL: Readonly<Record<LocationType, string>> = {
  warehouse: 'Depósito',
  store: 'Tienda',
  cash_desk: 'Caja',
  transit: 'Tránsito',
  damaged: 'Dañados',
};

/**
 * Whether the location is one of the system's own, for goods on the road or for damaged ones. The others are where a
 * shop keeps its stock.
 */
export const isSystemLocation = ({ type }: Pick<LocationReadModel, 'type'>) => type === 'transit' || type === 'damaged';

/** What a new shop is told before it has a warehouse. */
export const NO_WAREHOUSE =
  'Esta terminal no tiene un almacén asignado. Ve a Almacenes, crea o elige un almacén y asígnalo a esta terminal antes de registrar stock o ventas.';

/** The form in which codes of locations and sites are stored and compared. */
export const normalizeCode = (code: string) => code.trim().toUpperCase();

const PLACE_FIELDS = ['address', 'ubigeo', 'establishmentCode'] as const;

type PlaceFields = Partial<Record<(typeof PLACE_FIELDS)[number], string>>;

/** Address, ubigeo and establishment code after a change: an empty text removes one, an absent field keeps it. */
export function changePlaceFields<Place extends PlaceFields>(place: Place, changes: PlaceFields): Place {
  const changed = { ...place };
  for (const field of PLACE_FIELDS) {
    const given = changes[field];
    if (given === undefined) continue;
    const text = optionalText(given);
    if (text) Object.assign(changed, { [field]: text });
    else delete changed[field];
  }
  return changed;
}

function requireType(type: LocationType) {
  if (!Object.hasOwn(LOCATION_TYPE_LABEL, type)) throw new DomainError('Invalid location type.');
  return type;
}

const locationCode = (code: string) => normalizeCode(requiredText(code, 'Location code'));
const locationName = (name: string) => requiredText(name, 'Location name');

export function buildLocationModel(
  fields: LocationFields & { tenantId: string; locationId: string; nowISO: string },
): LocationReadModel {
  const location: LocationReadModel = {
    tenantId: fields.tenantId,
    locationId: fields.locationId,
    code: locationCode(fields.code),
    name: locationName(fields.name),
    type: requireType(fields.type),
    active: true,
    createdAt: fields.nowISO,
    updatedAt: fields.nowISO,
  };
  return changePlaceFields(location, fields);
}

export function updateLocationModel(
  location: LocationReadModel,
  changes: Partial<LocationFields> & { nowISO: string },
): LocationReadModel {
  if (!location.active) throw new DomainError('No se edita un almacén inactivo.');
  const changed: LocationReadModel = {
    ...location,
    code: locationCode(changes.code ?? location.code),
    name: locationName(changes.name ?? location.name),
    type: requireType(changes.type ?? location.type),
    updatedAt: changes.nowISO,
  };
  return changePlaceFields(changed, changes);
}

export function deactivateLocationModel(location: LocationReadModel, nowISO: string): LocationReadModel {
  if (!location.active) throw new DomainError('Ese almacén ya está inactivo.');
  return { ...location, active: false, updatedAt: nowISO };
}

export function activateLocationModel(location: LocationReadModel, nowISO: string): LocationReadModel {
  if (location.active) throw new DomainError('Ese almacén ya está activo.');
  return { ...location, active: true, updatedAt: nowISO };
}
