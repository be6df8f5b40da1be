import type { LocationReadModel } from '../types/locations';
import type { SaleReadModel } from '../types/sales';
import type { SiteReadModel } from '../types/sites';
import type { TransferMode } from '../types/tenant-config';
import { esLineaDeServicio } from './detraccion';
import { DomainError } from './domain-error';
import { isSystemLocation } from './location-model';
import { roundQuantity } from './rounding';
import { resolveLineSite, siteOf } from './sites';

/** One transfer that brings goods of a sale to the site that hands them over. */
export interface LineTransferPlan {
  sourceLocationId: string;
  destinationLocationId: string;
  twoStep: boolean;
  /** In base units. */
  lines: { productId: string; quantity: number; serialNumbers?: string[] }[];
  /** The sale's lines that it carries. */
  lineIndexes: number[];
}

/** What the site that hands a line over holds of its product: none of it has to travel. */
export interface StockAtSite {
  /** Not promised to anybody. */
  free: number;
  serialNumbers: readonly string[];
}

export const stockAtSiteKey = (productId: string, siteId: string) => `${productId}|${siteId}`;

type PlacedSale = Pick<SaleReadModel, 'locationId' | 'items'>;

export function planLineTransfers(
  { locationId, items }: PlacedSale,
  locations: readonly LocationReadModel[],
  sites: readonly SiteReadModel[],
  transferMode: TransferMode = 'one_step',
  stockAtSites: ReadonlyMap<string, StockAtSite> = new Map(),
): LineTransferPlan[] {
  const placed = [...items.entries()]
    .filter(([, line]) => !esLineaDeServicio(line))
    .map(([index, line]) => {
      const origin = resolveLineSite(locations, locationId, line.originSiteId);
      const dispatch = resolveLineSite(locations, locationId, line.shipFromSiteId);
      return { index, line, origin, dispatch, travels: origin.siteId !== dispatch.siteId };
    })
    // Lines that come from nowhere else have the first claim on the site's own goods.
    .sort((one, other) => Number(one.travels) - Number(other.travels));

  const plans = new Map<string, LineTransferPlan>();
  const free = new Map<string, number>();
  for (const { index, line, origin, dispatch, travels } of placed) {
    const { productId, baseQuantity, serialNumbers = [] } = line;
    const key = stockAtSiteKey(productId, dispatch.siteId);
    const there = stockAtSites.get(key);
    const left = free.get(key) ?? there?.free ?? 0;
    const covered = Math.min(baseQuantity, Math.max(0, left));
    free.set(key, left - covered);
    if (!travels) continue;

    const site = sites.find(({ siteId }) => siteId === dispatch.siteId);
    const [sourceLocationId] = origin.locationIds;
    const destinationLocationId = shopFloorOf(site, dispatch.locationIds) ?? dispatch.locationIds[0];
    if (!sourceLocationId || !destinationLocationId || sourceLocationId === destinationLocationId) continue;
    const awaited = serialNumbers.filter((serial) => !there?.serialNumbers.includes(serial));
    const quantity = serialNumbers.length > 0 ? awaited.length : roundQuantity(baseQuantity - covered);
    if (quantity <= 0) continue;

    const twoStep = line.transferTwoStep ?? (site?.transferMode ?? transferMode) === 'two_step';
    const road = `${sourceLocationId}|${destinationLocationId}|${twoStep}`;
    const plan = plans.get(road) ?? { sourceLocationId, destinationLocationId, twoStep, lines: [], lineIndexes: [] };
    plans.set(road, plan);
    plan.lines.push({ productId, quantity, ...(awaited.length > 0 && { serialNumbers: awaited }) });
    plan.lineIndexes.push(index);
  }
  return [...plans.values()];
}

/** Where a site sells from, when its shop floor is refilled from its warehouses. */
const shopFloorOf = (site: SiteReadModel | undefined, locationIds: readonly string[]) =>
  site?.restock?.enabled ? locationIds.find((locationId) => locationId === site.restock?.toLocationId) : undefined;

/** A site may have been closed since its line was put into the cart. */
export function assertSitesExist({ items }: PlacedSale, locations: readonly LocationReadModel[]) {
  const known = new Set(locations.filter((location) => !isSystemLocation(location)).map(siteOf));
  for (const { name, originSiteId, shipFromSiteId } of items) {
    if ([originSiteId, shipFromSiteId].some((siteId) => siteId && !known.has(siteId))) {
      throw new DomainError(
        `«${name}» sale de un local que no existe o que no despacha mercadería. Vuelve a elegir el origen.`,
      );
    }
  }
}
