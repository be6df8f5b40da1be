import { canonicalJson } from '../../../../core/domain/canonical-json';
import { DEFAULT_RESTOCK_MINUTES, restockSources } from '../../../../core/domain/settings/sites';
import type { SiteChanges, SiteRestockConfig } from '../../../../core/types/sites';

/** The refill of a shop floor as it is filled in: at least one source, which may not be chosen yet. */
export interface RestockDraft {
  enabled: boolean;
  fromLocationIds: string[];
  toLocationId: string;
  /** Empty while somebody types. */
  outOfStockMinutes: number | '';
  normalMinutes: number | '';
}

export function restockDraft(stored?: SiteRestockConfig): RestockDraft {
  const sources = stored ? restockSources(stored) : [];
  return {
    enabled: stored?.enabled ?? false,
    fromLocationIds: sources.length > 0 ? sources : [''],
    toLocationId: stored?.toLocationId ?? '',
    outOfStockMinutes: stored?.outOfStockMinutes ?? DEFAULT_RESTOCK_MINUTES.outOfStockMinutes,
    normalMinutes: stored?.normalMinutes ?? DEFAULT_RESTOCK_MINUTES.normalMinutes,
  };
}

/**
 * What to send of it: nothing while nobody changed it, or a site whose back room was closed could not even get another
 * name. Switched off it keeps its choices for the next time, unless one of the places is gone.
 */
export function restockChange(
  before: RestockDraft,
  now: RestockDraft,
  usable: readonly string[],
): Pick<SiteChanges, 'restock'> {
  if (canonicalJson(before) === canonicalJson(now)) return {};
  const fromLocationIds = now.fromLocationIds.filter(Boolean);
  const places = [...fromLocationIds, now.toLocationId];
  const complete = fromLocationIds.length > 0 && now.toLocationId !== '';
  if (!now.enabled && !(complete && places.every((id) => usable.includes(id)))) return { restock: null };
  return {
    restock: {
      enabled: now.enabled,
      fromLocationId: fromLocationIds[0] ?? '',
      fromLocationIds,
      toLocationId: now.toLocationId,
      outOfStockMinutes: Number(now.outOfStockMinutes),
      normalMinutes: Number(now.normalMinutes),
    },
  };
}
