import { computed, shallowRef } from 'vue';
import { etiquetaAlmacen } from '../../../../core/domain/stock/location-labels';
import { isSystemLocation, LOCATION_TYPE_LABEL } from '../../../../core/domain/stock/location-model';
import type { LocationReadModel } from '../../../../core/types/locations';
import type { SiteReadModel } from '../../../../core/types/sites';
import { useReload } from '../../../composables/useReload';
import { usePos } from '../../../stores/pos-store';

/** Every warehouse and site of the company, in use or not, and the warehouse in which this till works. */
export function usePlaces() {
  const pos = usePos();
  const locations = shallowRef<LocationReadModel[]>([]);
  const sites = shallowRef<SiteReadModel[]>([]);
  const terminalLocationId = shallowRef('');
  /** Of the worker on shift; null for all. */
  const allowed = shallowRef<string[] | null>(null);

  const { loading, error, reload } = useReload(
    async () => {
      const [read, readSites, here, allowedHere] = await Promise.all([
        pos.listLocations(true),
        pos.listSites(true).catch((): SiteReadModel[] => []),
        pos.getTerminalLocationId().catch(() => terminalLocationId.value),
        pos.getAllowedLocations().catch(() => null),
      ]);
      // Goods on the road lie in no place that anybody keeps.
      locations.value = read.filter(({ type }) => type !== 'transit');
      sites.value = readSites;
      terminalLocationId.value = here;
      allowed.value = allowedHere;
    },
    { areas: ['location', 'site'] },
  );

  /** Where the worker on shift may put this till. */
  const terminalChoices = computed(() =>
    locations.value
      .filter((location) => location.active && !isSystemLocation(location))
      .filter(({ locationId }) => !allowed.value || allowed.value.includes(locationId))
      .map((location) => ({
        value: location.locationId,
        label: `${etiquetaAlmacen(locations.value, location)} · ${LOCATION_TYPE_LABEL[location.type]}`,
      })),
  );

  return { locations, sites, terminalLocationId, terminalChoices, loading, error, reload };
}

export type Places = ReturnType<typeof usePlaces>;
