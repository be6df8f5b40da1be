import type { SerialPlace, SerialRegistryRow } from '../../types/serials';
import type { InventoryLayerReadModel, StockMovementReadModel } from '../../types/stock';
import { compareText, oldestFirst } from '../text';

/** People type serials in any case and with stray blanks. */
export const serialKey = (serial: string) => serial.trim().toUpperCase();

/** Which of the serials some layer of the product still holds, at any location, as the caller wrote them. */
export function seriesYaEnStock(
  layers: readonly InventoryLayerReadModel[],
  productId: string,
  serials: readonly string[],
): string[] {
  const asked = new Map(serials.map((serial) => [serialKey(serial), serial]));
  const held = layers
    .filter((layer) => layer.productId === productId && layer.remainingQuantity > 0)
    .flatMap((layer) => layer.serialNumbers ?? [])
    .flatMap((serial) => asked.get(serialKey(serial)) ?? []);
  return [...new Set(held)];
}

/** Where a unit lies now, by its serial alone. */
export function whereIsSerial(
  layers: readonly InventoryLayerReadModel[],
  serial: string,
  locationId?: string,
): SerialPlace | null {
  const wanted = serialKey(serial);
  if (!wanted) return null;
  for (const layer of layers) {
    if (layer.remainingQuantity <= 0 || (locationId && layer.locationId !== locationId)) continue;
    const serialNumber = layer.serialNumbers?.find((held) => serialKey(held) === wanted);
    if (serialNumber) return { productId: layer.productId, locationId: layer.locationId, serialNumber };
  }
  return null;
}

/** Every serial ever seen, the one that moved last first. */
export function listarSeries(
  movements: readonly StockMovementReadModel[],
  filter: { productId?: string } = {},
): SerialRegistryRow[] {
  type Steps = [StockMovementReadModel, ...StockMovementReadModel[]];
  const units = new Map<string, { serialNumber: string; steps: Steps }>();
  for (const movement of movements) {
    if (filter.productId && movement.productId !== filter.productId) continue;
    for (const written of movement.serialNumbers ?? []) {
      const serialNumber = written.trim();
      if (!serialNumber) continue;
      const key = `${movement.productId} ${serialKey(serialNumber)}`;
      const unit = units.get(key);
      if (unit) unit.steps.push(movement);
      else units.set(key, { serialNumber, steps: [movement] });
    }
  }
  return [...units.values()]
    .map(({ serialNumber, steps }) => registryRow(serialNumber, steps))
    .sort((one, other) => compareText(other.ultimo.at, one.ultimo.at));
}

function registryRow(
  serialNumber: string,
  steps: [StockMovementReadModel, ...StockMovementReadModel[]],
): SerialRegistryRow {
  steps.sort(oldestFirst('createdAt'));
  const first = steps.find((step) => step.type === 'in') ?? steps[0];
  const last = steps.at(-1) ?? first;
  const inStock = last.type !== 'out';
  return {
    serialNumber,
    productId: last.productId,
    estado: inStock ? 'en_stock' : 'fuera',
    ...(inStock && { locationId: last.locationId }),
    entrada: { at: first.createdAt, sourceType: first.sourceType, ...sourceOf(first) },
    ultimo: { at: last.createdAt, sourceType: last.sourceType, type: last.type, ...sourceOf(last) },
    pasos: steps.length,
  };
}

const sourceOf = ({ sourceId }: StockMovementReadModel) => (sourceId ? { sourceId } : {});
