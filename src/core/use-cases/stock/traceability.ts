import { serialKey, whereIsSerial } from '../../domain/stock/serials';
import type { ReadModelStore } from '../../types/read-model-store';
import type { SerialPlace } from '../../types/serials';

/** Finds a unit in stock by its serial; the till asks whenever a code is no product's. */
export async function buscarPorSerie(
  readModelStore: Pick<ReadModelStore, 'listOpenInventoryLayersWithSerials'>,
  tenantId: string,
  serial: string,
  locationId?: string,
): Promise<SerialPlace | null> {
  if (!serialKey(serial)) return null;
  return whereIsSerial(await readModelStore.listOpenInventoryLayersWithSerials(tenantId), serial, locationId);
}
