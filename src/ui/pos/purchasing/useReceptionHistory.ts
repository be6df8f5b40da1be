import { computed, proxyRefs, reactive, shallowRef } from 'vue';
import { etiquetaAlmacen } from '../../../core/domain/stock/location-labels';
import { fold } from '../../../core/domain/text';
import type { LocationReadModel } from '../../../core/types/locations';
import type { PurchaseListRow } from '../../../core/types/purchases';
import type { TransferReadModel } from '../../../core/types/transfers';
import { useAlmacenesPermitidos } from '../../composables/useAlmacenesPermitidos';
import { useOperatorName } from '../../composables/useOperatorName';
import { useReload } from '../../composables/useReload';
import { usePos } from '../../stores/pos-store';
import { type ReceptionHistoryRow, receptionHistory, searchedTexts } from './reception-history';
import { useReceiptsWith } from './useReceiptsWith';

/** What came in at the warehouses that the worker may see. */
export function useReceptionHistory() {
  const pos = usePos();
  const { operaEn } = useAlmacenesPermitidos();
  const operatorOf = useOperatorName();

  const receipts = shallowRef<readonly PurchaseListRow[]>([]);
  const transfers = shallowRef<readonly TransferReadModel[]>([]);
  const locations = shallowRef<readonly LocationReadModel[]>([]);
  const filter = reactive({ kind: 'all' as 'all' | ReceptionHistoryRow['kind'], locationId: '', search: '' });

  let knowsOwnPlace = false;
  async function readOwnPlace() {
    if (knowsOwnPlace) return;
    knowsOwnPlace = true;
    filter.locationId = await pos.getTerminalLocationId().catch(() => '');
  }

  const { loading, error } = useReload(
    async () => {
      [receipts.value, transfers.value, locations.value] = await Promise.all([
        pos.listPurchases(),
        pos.listTransfers(),
        pos.listLocations(true),
        readOwnPlace(),
      ]);
    },
    { areas: ['purchase', 'transfer', 'location'] },
  );

  const rows = computed(() => {
    const labels = new Map(locations.value.map((place) => [place.locationId, etiquetaAlmacen(locations.value, place)]));
    const placeOf = (locationId: string) => labels.get(locationId) ?? '—';
    return receptionHistory(receipts.value, transfers.value, { placeOf, operatorOf });
  });
  const term = computed(() => fold(filter.search));
  const withProduct = useReceiptsWith(() => term.value);

  const texts = computed(() => searchedTexts(rows.value));
  const matches = ({ id, sourceId }: ReceptionHistoryRow) =>
    !term.value || texts.value.get(id)?.includes(term.value) || withProduct.value.has(sourceId);

  return proxyRefs({
    ...{ rows, filter, loading, error },
    shown: computed(() =>
      rows.value.filter(
        (row) =>
          (filter.kind === 'all' || row.kind === filter.kind) &&
          (filter.locationId ? row.placeIds.includes(filter.locationId) : row.placeIds.some(operaEn)) &&
          matches(row),
      ),
    ),
  });
}
