import { computed, proxyRefs, reactive, ref, shallowRef, watch } from 'vue';
import { etiquetaAlmacenPorId } from '../../../../core/domain/stock/location-labels';
import type { SiteReadModel } from '../../../../core/types/sites';
import type { StoreCapacityRow } from '../../../../core/types/store-restock';
import { useAction } from '../../../composables/useAction';
import { useInFront } from '../../../composables/useInFront';
import { useReload } from '../../../composables/useReload';
import { usePos } from '../../../stores/pos-store';
import {
  type Capacity,
  capacityOf,
  isChanged,
  sortShelf,
  suggestedCapacity,
  toSave,
  withSuggestion,
} from './capacity-rows';
import { useShelfGoods } from './shelf-goods';

/** The capacities of one shop floor, with what was changed and not yet saved. */
export function useStoreCapacities(firstSiteId: string | undefined) {
  const pos = usePos();
  const goodsOf = useShelfGoods();
  const sites = shallowRef<readonly SiteReadModel[]>([]);
  const siteId = ref(firstSiteId ?? '');
  const known = shallowRef<readonly StoreCapacityRow[]>([]);
  const storeName = ref('la tienda');
  /** Of each site its own: a number typed for one shop is never saved for another. */
  const editsBySite = reactive(new Map<string, Map<string, Capacity>>());
  const notice = ref('');
  const { busy: saving, error: refusal, run } = useAction();

  const edits = computed(() => editsBySite.get(siteId.value));
  const rows = computed(() => sortShelf(known.value.map((row) => ({ ...row, ...goodsOf(row.productId) }))));
  const changed = computed(() => known.value.filter((row) => isChanged(row, edits.value?.get(row.productId))));
  const ofPhoto = computed(() =>
    known.value.filter(
      ({ basis, capacity = 0, productId }) => basis === 'foto' && capacity > 0 && !edits.value?.has(productId),
    ),
  );

  async function chooseSite() {
    sites.value = (await pos.listSites(false)).filter(({ restock }) => restock?.enabled);
    const isKnown = (id: string) => sites.value.some((site) => site.siteId === id);
    if (isKnown(siteId.value)) return;
    const own = await pos.getTerminalSiteId().catch(() => '');
    siteId.value = isKnown(own) ? own : (sites.value[0]?.siteId ?? '');
  }

  const { loading, error, reload } = useReload(
    async () => {
      refusal.value = '';
      await chooseSite();
      const asked = siteId.value;
      if (!asked) {
        known.value = [];
        return;
      }
      const [capacities, locations] = await Promise.all([pos.getStoreCapacities(asked), pos.listLocations(true)]);
      if (asked !== siteId.value) return;
      known.value = capacities.rows;
      storeName.value = etiquetaAlmacenPorId(locations, capacities.toLocationId) ?? 'la tienda';
    },
    // Sales would put the rows in another order under the hands of who fills them in.
    { areas: [] },
  );

  const inFront = useInFront();
  watch(inFront, (isShown) => {
    if (isShown && changed.value.length === 0) void reload();
  });

  function set(productId: string, capacity: Capacity) {
    const own = editsBySite.get(siteId.value) ?? new Map<string, Capacity>();
    editsBySite.set(siteId.value, own.set(productId, capacity));
    notice.value = '';
  }

  const save = () =>
    run(async () => {
      const own = editsBySite.get(siteId.value) ?? new Map<string, Capacity>();
      const sent = changed.value.flatMap((row) => {
        const edit = own.get(row.productId);
        return edit ? [{ edit, item: toSave(row, edit) }] : [];
      });
      const items = sent.map(({ item }) => item);
      if (items.some(({ capacity, reorderPoint = 0 }) => capacity > 0 && reorderPoint >= capacity)) {
        throw new Error('«Reponer cuando queden» tiene que ser menor que la capacidad.');
      }
      const { saved } = await pos.setStoreCapacities({ siteId: siteId.value, items });
      // What was typed meanwhile is still to be saved.
      for (const { edit, item } of sent) if (own.get(item.productId) === edit) own.delete(item.productId);
      await reload();
      notice.value = `Guardadas ${saved} ${saved === 1 ? 'capacidad' : 'capacidades'}.`;
    });

  return proxyRefs({
    ...{ sites, siteId, storeName, rows, changed, ofPhoto, loading, error, refusal, notice, saving, save },
    editOf: (productId: string) => edits.value?.get(productId),
    pickSite(id: string) {
      siteId.value = id;
      known.value = [];
      notice.value = '';
      void reload();
    },
    set,
    suggest: (row: StoreCapacityRow, everyDays: number) =>
      set(row.productId, withSuggestion(row, edits.value?.get(row.productId), everyDays)),
    /** Those of the rows that have no capacity and could get one. */
    fillable: (some: readonly StoreCapacityRow[]) =>
      some.filter((row) => suggestedCapacity(row) > 0 && !capacityOf(row, edits.value?.get(row.productId)).capacity),
    declarePhoto() {
      for (const { productId, capacity = 0 } of ofPhoto.value) set(productId, { capacity, reorderPoint: 0 });
    },
    discard() {
      editsBySite.delete(siteId.value);
      notice.value = '';
      refusal.value = '';
    },
  });
}

export type StoreCapacitiesState = ReturnType<typeof useStoreCapacities>;
