import { DomainError } from '../../domain/domain-error';
import { provisioningActor } from '../../domain/settings/operators';
import { normalizeCode } from '../../domain/stock/location-model';
import { oldestFirst } from '../../domain/text';
import type { Actor } from '../../types/actor';
import type { CoreContext } from '../../types/context';
import type { LocationReadModel } from '../../types/locations';
import type { SiteReadModel } from '../../types/sites';
import type { StockMovementResult } from '../../types/stock';
import { placeInSite } from '../settings/sites';
import { activateLocation, createLocation } from './locations';
import { recordStockMovement } from './stock-movements';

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

export interface SetAsideAsDamaged {
  actor: Actor;
  terminalId: string;
  productId: string;
  /** Where the goods were. */
  locationId: string;
  /** How they left it. */
  exit: StockMovementResult;
  /** The document. */
  sourceId: string;
  reason: string;
}

/** Puts goods that left their location among the site's damaged ones. The caller announces the entries. */
export async function apartarEnDanados(core: CoreContext, command: SetAsideAsDamaged): Promise<StockMovementResult[]> {
  const { actor, terminalId, productId, locationId, exit, sourceId, reason } = command;
  const origin = await core.readModelStore.getLocationById(locationId);
  const site = origin?.siteId ? await core.readModelStore.getSiteById(origin.siteId) : null;
  const damaged = await resolveDamagedLocation(core, actor, terminalId, site);
  if (damaged.locationId === locationId) {
    throw new DomainError('Eso ya está en Dañados. Para darlo de baja, usa «Merma».');
  }
  const entries: StockMovementResult[] = [];
  for (const [index, goods] of exit.consumed.entries()) {
    const { layerId: carriedFrom, quantity, lotCode, expiresAt, serialNumbers } = goods;
    entries.push(
      await recordStockMovement(core, {
        actor,
        productId,
        locationId: damaged.locationId,
        movementId: `${exit.movement.movementId}:${index}`,
        type: 'in',
        quantity,
        sourceType: 'apartado_danado',
        sourceId,
        reason,
        carriedFrom,
        lotCode,
        expiresAt,
        serialNumbers,
      }),
    );
  }
  return entries;
}
