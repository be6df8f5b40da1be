import { computed, proxyRefs, ref, shallowRef } from 'vue';
import { roundMoney, roundQuantity } from '../../../../core/domain/rounding';
import { etiquetaAlmacenPorId } from '../../../../core/domain/stock/location-labels';
import type { InventoryRow, OpenLayerRow, ProductLedgerView, UnitOrigin } from '../../../../core/types/inventory-views';
import type { LocationReadModel } from '../../../../core/types/locations';
import type { StockCommitment } from '../../../../core/types/stock';
import { conceptoDeMovimiento, motivoEnPalabras } from '../../../composables/movement-text';
import { cantidadConSigno, saldosPorAlmacen, stockPorAlmacen } from '../../../composables/stock-places';
import { useReload } from '../../../composables/useReload';
import { useTenantConfig } from '../../../composables/useTenantConfig';
import { usePos } from '../../../stores/pos-store';
import { type SeparacionFila, separacionesDe } from '../../documents/layaways/separaciones';

const MOVEMENTS_SHOWN = 8;
/** Enough to find that many that moved goods, and the one before them. */
const MOVEMENTS_READ = 60;
/** Origins asked for at the same time: a product may have hundreds of serials, and the till goes on selling. */
const ORIGINS_AT_ONCE = 4;

/** They move value, no units. */
const VALUE_ONLY = ['revaluation', 'cost_reconciliation'];

const NO_LEDGER: ProductLedgerView = { rows: [], opening: 0, openingValue: 0 };

/** The latest movements with what each left in its warehouse, and where the product stood before them. */
export function latestMovements({ rows, opening }: ProductLedgerView, balances: ReadonlyMap<string, number>) {
  const moved = rows.filter(({ sourceType }) => !VALUE_ONLY.includes(sourceType));
  const shown = moved.slice(0, MOVEMENTS_SHOWN);
  const { despues } = saldosPorAlmacen(shown, balances);
  return {
    rows: shown.map((row, position) => ({
      ...{ movementId: row.movementId, locationId: row.locationId, at: row.effectiveAt },
      quantity: cantidadConSigno(row),
      concept: conceptoDeMovimiento(row.sourceType, {
        direccion: row.type,
        finalDelReclamo: row.finalDelReclamo,
      }),
      reason: motivoEnPalabras(row.reason),
      balance: despues[position] ?? 0,
    })),
    opening: moved[MOVEMENTS_SHOWN]?.balanceAfter ?? opening,
  };
}

/** Goods of one lot and expiry in one warehouse, whatever deliveries they came with. */
export function lotsOf(layers: readonly OpenLayerRow[]) {
  const lots = new Map<string, Pick<OpenLayerRow, 'locationId' | 'lotCode' | 'expiresAt' | 'remainingQuantity'>>();
  for (const { locationId, lotCode, expiresAt, remainingQuantity } of layers) {
    if (!lotCode && !expiresAt) continue;
    const key = JSON.stringify([locationId, lotCode, expiresAt]);
    const before = lots.get(key)?.remainingQuantity ?? 0;
    lots.set(key, { locationId, lotCode, expiresAt, remainingQuantity: roundQuantity(before + remainingQuantity) });
  }
  return [...lots].map(([key, lot]) => ({ key, ...lot }));
}

export type ProductStock = ReturnType<typeof useProductStock>;

/** A product where it really lies: how much, in which warehouse, for whom it is held, and what happened lately. */
export function useProductStock(productId: string, isSerial: () => boolean) {
  const pos = usePos();
  const { config } = useTenantConfig();

  const balances = shallowRef<InventoryRow[]>([]);
  const ledger = shallowRef(NO_LEDGER);
  const layers = shallowRef<OpenLayerRow[]>([]);
  const locations = shallowRef<LocationReadModel[]>([]);
  const commitments = shallowRef<StockCommitment[]>([]);
  /** Before it nobody knows whether there is anything. */
  const ready = ref(false);
  const origins = shallowRef<ReadonlyMap<string, UnitOrigin>>(new Map());
  /** Whose held sales are listed: those of all warehouses, of one, or none. */
  const heldFilter = ref('');
  const heldSales = shallowRef<SeparacionFila[]>();

  const placeLabel = (locationId: string) => etiquetaAlmacenPorId(locations.value, locationId) || locationId || '—';

  useReload(
    async () => {
      const [rows, movements, open, places, held] = await Promise.all([
        pos.listInventory(undefined, productId).catch((): InventoryRow[] => []),
        pos.getProductLedger(productId, { latest: MOVEMENTS_READ }).catch(() => NO_LEDGER),
        pos.listInventoryLayers(productId).catch((): OpenLayerRow[] => []),
        pos.listLocations(true).catch((): LocationReadModel[] => []),
        pos.listStockCommitments().catch((): StockCommitment[] => []),
      ]);
      balances.value = rows;
      ledger.value = movements;
      layers.value = open;
      locations.value = places;
      commitments.value = held.filter((each) => each.productId === productId);
      heldSales.value = undefined;
      ready.value = true;
      void findOrigins();
      if (heldFilter.value) await readHeldSales();
    },
    { areas: ['inventory', 'sale', 'location'] },
  );

  async function findOrigins() {
    const serials = isSerial() ? layers.value.flatMap(({ serialNumbers }) => serialNumbers ?? []) : [];
    const found = new Map<string, UnitOrigin>();
    const readAt = layers.value;
    for (let next = 0; next < serials.length; next += ORIGINS_AT_ONCE) {
      const some = serials.slice(next, next + ORIGINS_AT_ONCE);
      const answers = await Promise.all(
        some.map((serialNumber) => pos.traceOrigin(productId, { serialNumber }).catch(() => null)),
      );
      if (layers.value !== readAt) return;
      answers.forEach((origin, position) => {
        const serial = some[position];
        if (serial && origin) found.set(serial, origin);
      });
      origins.value = new Map(found);
    }
  }

  async function readHeldSales() {
    const sales = await pos.listSales().catch(() => []);
    const { layawayDays } = config.value;
    heldSales.value = separacionesDe(productId, {
      ...{ sales, layawayDays, commitments: commitments.value, locationLabel: placeLabel },
    });
  }

  const heldIn = (locationId: string) =>
    roundMoney(
      commitments.value
        .filter((each) => each.locationId === locationId)
        .reduce((sum, { quantity }) => sum + quantity, 0),
    );
  const held = computed(() => roundMoney(commitments.value.reduce((sum, { quantity }) => sum + quantity, 0)));
  const owned = computed(() => balances.value.filter(({ ownership }) => ownership === 'owned'));
  const total = computed(() => roundMoney(owned.value.reduce((sum, { quantity }) => sum + quantity, 0)));

  const places = computed(() => {
    const filled = [...stockPorAlmacen(owned.value)].filter(([, quantity]) => quantity !== 0);
    const largest = Math.max(1, ...filled.map(([, quantity]) => quantity));
    return filled
      .map(([locationId, quantity]) => ({
        ...{ locationId, quantity, label: placeLabel(locationId), held: heldIn(locationId) },
        percent: Math.max(2, Math.round((quantity / largest) * 100)),
      }))
      .sort((one, other) => other.quantity - one.quantity);
  });

  const salesHolding = (locationId: string) =>
    commitments.value
      .filter((each) => locationId === 'total' || each.locationId === locationId)
      .flatMap(({ sales }) => sales.map(({ saleId }) => saleId));

  return proxyRefs({
    ...{ ready, total, held, places, heldFilter, layers, placeLabel, salesHolding },
    available: computed(() => Math.max(0, roundMoney(total.value - held.value))),
    movements: computed(() => latestMovements(ledger.value, stockPorAlmacen(balances.value))),
    lots: computed(() => lotsOf(layers.value)),
    serials: computed(() =>
      layers.value
        .flatMap(({ locationId, serialNumbers = [] }) =>
          serialNumbers.map((serial) => ({
            ...{ serial, place: placeLabel(locationId), origin: origins.value.get(serial) },
          })),
        )
        .sort((one, other) => one.place.localeCompare(other.place) || one.serial.localeCompare(other.serial)),
    ),
    /** Those of the open list; nothing while they are being read. */
    heldSales: computed(() => {
      const holding = new Set(salesHolding(heldFilter.value));
      return heldSales.value?.filter(({ saleId }) => holding.has(saleId));
    }),
    async toggleHeld(filter: string) {
      heldFilter.value = heldFilter.value === filter ? '' : filter;
      if (heldFilter.value && !heldSales.value) await readHeldSales();
    },
  });
}
