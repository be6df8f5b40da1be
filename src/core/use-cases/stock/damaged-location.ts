import { provisioningActor } from '../../domain/settings/operators';
import { normalizeCode } from '../../domain/stock/location-model';
import { oldestFirst } from '../../domain/text';
import type { Actor } from '../../types/actor';
import type { CoreContext } from '../../types/context';
import type { LocationReadModel } from '../../types/locations';
import type { SiteReadModel } from '../../types/sites';
import { placeInSite } from '../settings/sites';
import { activateLocation, createLocation } from './locations';

const DAMAGED_CODE = '__DANADOS__';

type SiteOfGoods = Pick<SiteReadModel, 'siteId' | 'code'>;

/**
 * Where a site keeps its damaged goods. The location is made when it is first needed, whatever the worker's role is.
 */
export async function resolveDamagedLocation(
  core: CoreContext,
  { tenantId }: Pick<Actor, 'tenantId'>,
  terminalId: string,
  site: SiteOfGoods | null | undefined,
): Promise<LocationReadModel> {
  const command = { actor: provisioningActor(tenantId), terminalId };
  const locations = await core.readModelStore.listLocations(tenantId, true);
  const existing = locations
    .filter((location) => location.type === 'damaged' && location.siteId === site?.siteId)
    .sort(oldestFirst('locationId'));
  const found = existing.find((location) => location.active) ?? existing[0];
  if (found?.active) return found;
  if (found) return activateLocation(core, { ...command, locationId: found.locationId });

  // Sites may swap their codes later, so one may find its own taken.
  const taken = (code: string) => locations.some((location) => location.code === normalizeCode(code));
  const ofSite = site && `${DAMAGED_CODE}${site.code}`;
  const code = !ofSite ? DAMAGED_CODE : taken(ofSite) ? `${DAMAGED_CODE}${site.siteId}` : ofSite;
  const location = await createLocation(
    core,
    { ...command, code, name: site ? `Dañados ${site.code}` : 'Dañados', type: 'damaged' },
    // The id is the same on every terminal: if two need the location while offline, they make one, not two.
    `${tenantId}:danados${site ? `:${site.siteId}` : ''}`,
  );
  return site ? placeInSite(core, command, location, site.siteId) : location;
}
