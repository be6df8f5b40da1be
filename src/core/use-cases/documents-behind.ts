import { mapaDeDocumentos } from '../domain/stock/traceability';
import type { CoreContext } from '../types/context';
import type { DocumentRef } from '../types/serials';

/** Number and kind of the documents with these ids, read one by one: a view shows a few of all that there are. */
export async function documentsBehind(
  { readModelStore: store }: Pick<CoreContext, 'readModelStore'>,
  tenantId: string,
  ids: Iterable<string | undefined>,
): Promise<Map<string, DocumentRef>> {
  const asked = [...new Set(ids)].filter((id): id is string => Boolean(id));
  const own = async <Found extends { tenantId: string }>(find: (id: string) => Promise<Found | null>) => {
    const found = await Promise.all(asked.map((id) => find(id)));
    return found.filter((document) => document !== null).filter((document) => document.tenantId === tenantId);
  };
  return mapaDeDocumentos({
    ventas: await own(store.getSaleById),
    devoluciones: await own(store.getSaleReturnById),
    compras: await own(store.getPurchaseById),
    traslados: await own(store.getTransferById),
    ajustes: await own(store.getAdjustmentById),
    devolucionesProveedor: await own(store.getSupplierReturnById),
  });
}
