import { etiquetaAlmacenPorId } from '../../domain/stock/location-labels';
import { listarSeries, serialKey, whereIsSerial } from '../../domain/stock/serials';
import {
  entradaDeUnidad,
  historiaDeUnidad,
  rastrearCompraDeOrigen,
  rastreoDeDocumento,
} from '../../domain/stock/traceability';
import type { CoreContext } from '../../types/context';
import type { SerialRegistryEntry, SerialSeenBefore, UnitHistoryView, UnitOrigin } from '../../types/inventory-views';
import type { ReadModelStore } from '../../types/read-model-store';
import type { DocumentSlice, SerialPlace, UnitTrace } from '../../types/serials';
import type { StockMovementReadModel } from '../../types/stock';
import { documentsBehind } from '../documents-behind';

/** Finds a unit in stock by its serial. The till asks for it if a code belongs to no product. */
export async function buscarPorSerie(
  readModelStore: Pick<ReadModelStore, 'listOpenInventoryLayersWithSerials'>,
  tenantId: string,
  serial: string,
  locationId?: string,
): Promise<SerialPlace | null> {
  if (!serialKey(serial)) return null;
  return whereIsSerial(await readModelStore.listOpenInventoryLayersWithSerials(tenantId), serial, locationId);
}

/** Where a unit, a lot or a product came from; null when it never came in. */
export async function traceOrigin(
  core: CoreContext,
  tenantId: string,
  movements: readonly StockMovementReadModel[],
  productId: string,
  unit: UnitTrace = {},
): Promise<UnitOrigin | null> {
  const store = core.readModelStore;
  const bought = rastrearCompraDeOrigen(movements, productId, unit);
  const entry = entradaDeUnidad(movements, productId, unit);
  if (!bought && !entry) return null;

  const document = (await documentsBehind(core, tenantId, [entry?.sourceId])).get(entry?.sourceId ?? '');
  const entrada = entry && {
    entrada: {
      sourceType: entry.sourceType,
      ...(entry.sourceId && { sourceId: entry.sourceId }),
      ...(document && { numero: document.number, docKind: document.kind }),
    },
  };
  if (!bought) return { purchaseId: '', at: entry?.at ?? '', precision: 'exact', ...entrada };
  const { purchaseId, at, unitCost, precision, viaSupplierReturnId } = bought;
  const purchase = await store.getPurchaseById(purchaseId);
  const supplier = purchase?.supplierId ? await store.getSupplierById(purchase.supplierId) : null;
  return {
    purchaseId,
    internalNumber: purchase?.internalNumber,
    documentNumber: purchase?.documentNumber,
    supplierId: purchase?.supplierId,
    supplierName: supplier?.name ?? purchase?.supplierName,
    at,
    ...(unitCost !== undefined && { unitCost }),
    precision,
    ...(viaSupplierReturnId && { viaSupplierReturnId }),
    ...entrada,
  };
}

export async function getUnitHistory(
  core: CoreContext,
  tenantId: string,
  productId: string,
  unit: UnitTrace & { layerId?: string } = {},
): Promise<UnitHistoryView> {
  const store = core.readModelStore;
  const movements = await store.listStockMovementsByProduct(tenantId, productId);
  const layer = unit.layerId ? await store.getInventoryLayerById(unit.layerId) : null;
  const history = historiaDeUnidad(movements, layer ? [layer] : [], productId, unit);
  const documents = await documentsBehind(
    core,
    tenantId,
    history.pasos.map(({ sourceId }) => sourceId),
  );
  const locations = await store.listLocations(tenantId, true);
  const purchase = history.compra && (await store.getPurchaseById(history.compra.purchaseId));
  return {
    ...history,
    ...(history.compra && {
      compra: {
        ...history.compra,
        internalNumber: purchase?.internalNumber,
        documentNumber: purchase?.documentNumber,
      },
    }),
    pasos: history.pasos.map((step) => {
      const document = documents.get(step.sourceId ?? '');
      return { ...step, documentNumber: document?.number, docKind: document?.kind };
    }),
    locations: locations.map(({ locationId, name, type }) => ({ locationId, name, type })),
  };
}

/** A product's serials, or all: only movements that name some are read. */
const serialsOf = async ({ readModelStore: store }: CoreContext, tenantId: string, productId?: string) =>
  listarSeries(
    productId
      ? await store.listStockMovementsByProduct(tenantId, productId)
      : await store.listSerialMovements(tenantId),
    { productId },
  );

export async function listSerialRegistry(
  core: CoreContext,
  tenantId: string,
  productId?: string,
): Promise<SerialRegistryEntry[]> {
  const store = core.readModelStore;
  const serials = await serialsOf(core, tenantId, productId);
  const locations = await store.listLocations(tenantId, true);
  const documents = await documentsBehind(
    core,
    tenantId,
    serials.flatMap(({ entrada, ultimo }) => [entrada.sourceId, ultimo.sourceId]),
  );
  const products = await Promise.all(
    [...new Set(serials.map((unit) => unit.productId))].map((id) => store.getProductById(id)),
  );
  const productById = new Map(products.flatMap((product) => (product ? [[product.productId, product]] : [])));
  return serials.map((unit) => {
    const product = productById.get(unit.productId);
    const entered = documents.get(unit.entrada.sourceId ?? '');
    const last = documents.get(unit.ultimo.sourceId ?? '');
    return {
      ...unit,
      productName: product?.name ?? '—',
      ...(product?.sku && { sku: product.sku }),
      ...(unit.locationId && { locationName: etiquetaAlmacenPorId(locations, unit.locationId) ?? '—' }),
      ...(last && { lastDocumentNumber: last.number, lastDocKind: last.kind }),
      ...(entered && { entryDocumentNumber: entered.number, entryDocKind: entered.kind }),
    };
  });
}

/** Which of the serials that are about to enter were here before and have left. */
export async function revisarSeries(
  core: CoreContext,
  tenantId: string,
  productId: string,
  series: readonly string[],
): Promise<SerialSeenBefore[]> {
  const asked = new Set(series.map(serialKey));
  const gone = (await serialsOf(core, tenantId, productId)).filter(
    ({ serialNumber, estado }) => estado === 'fuera' && asked.has(serialKey(serialNumber)),
  );
  const documents = await documentsBehind(
    core,
    tenantId,
    gone.map(({ ultimo }) => ultimo.sourceId),
  );
  return gone.map(({ serialNumber, ultimo }) => {
    const document = documents.get(ultimo.sourceId ?? '');
    return {
      serialNumber,
      ultimoAt: ultimo.at,
      ...(document && { ultimoDocumento: document.number, ultimoDocKind: document.kind }),
      ...(ultimo.sourceId && { ultimoSourceId: ultimo.sourceId }),
    };
  });
}

/** What a document moved, lot by lot and serial by serial. */
export async function getDocumentTracking(
  { readModelStore: store }: CoreContext,
  tenantId: string,
  sourceId: string,
  direccion: 'in' | 'out',
): Promise<DocumentSlice[]> {
  const movements = await store.listStockMovementsBySource(tenantId, sourceId);
  const locations = await store.listLocations(tenantId, true);
  const transit = new Set(locations.filter(({ type }) => type === 'transit').map(({ locationId }) => locationId));
  return rastreoDeDocumento(movements, sourceId, direccion, (locationId) => transit.has(locationId));
}
