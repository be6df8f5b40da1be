import { roundQuantity } from '../../domain/rounding';
import { countedBaseQty } from '../../domain/stock/adjustments';
import { countDifference } from '../../domain/stock/count-difference';
import { countedByPlace, isPending } from '../../domain/stock/inventory-takes';
import { cantidadConSigno } from '../../domain/stock/kardex';
import type { AdjustmentReadModel, CountDifference, CountLine } from '../../types/adjustments';
import type { CoreContext } from '../../types/context';
import type { StockMovementReadModel } from '../../types/stock';

/** A product at a place, with all that one count found of it there. */
export interface CountedPlace {
  /** The paper that the count's movements name: the inventory take, or a document outside one. */
  sourceId: string;
  productId: string;
  locationId: string;
  lines: readonly CountLine[];
}

const quantityOf = (movements: readonly StockMovementReadModel[]) =>
  roundQuantity(movements.reduce((sum, movement) => sum + cantidadConSigno(movement), 0));

/** Sets a physical count against the stock: what it has brought into it so far, and what is left to bring. */
export async function measureCount(
  { readModelStore: store }: CoreContext,
  tenantId: string,
  { sourceId, productId, locationId, lines }: CountedPlace,
) {
  const [firstCounted = ''] = lines.map(({ countedAt }) => countedAt).sort();
  const since = (await store.listStockMovementsByProductSince(tenantId, productId, firstCounted)).filter(
    (movement) => movement.locationId === locationId && movement.ownership === 'owned',
  );
  const booked = quantityOf(since.filter((movement) => movement.sourceId === sourceId));
  const movements = since.filter((movement) => movement.sourceId !== sourceId);
  const balance = (await store.getStockBalance(tenantId, productId, locationId))?.quantity ?? 0;
  return { booked, toBook: roundQuantity(countDifference(lines, { balance, booked, movements }) - booked) };
}

/** A count that was rejected, or is made anew, changes nothing. */
const stands = ({ status }: AdjustmentReadModel) => status !== 'rejected' && status !== 'recount_requested';

/**
 * What a physical count makes of the products of one of its papers: what it will change in the stock if it is registered
 * as it stands, and once it is, for ever what it changed. Sheets of a take that hold the same product say the same.
 */
export async function listCountDifferences(
  core: CoreContext,
  tenantId: string,
  adjustmentId: string,
): Promise<CountDifference[]> {
  const store = core.readModelStore;
  const document = await store.getAdjustmentById(adjustmentId);
  if (document?.tenantId !== tenantId || document.reason !== 'conteo_fisico' || !stands(document)) return [];
  const { locationId, takeId } = document;
  const counted = countedByPlace(
    takeId ? (await store.listAdjustmentsByTake(tenantId, takeId)).filter(stands) : [document],
  );
  const bookedByTake = new Map<string, StockMovementReadModel[]>();
  for (const movement of takeId ? await store.listStockMovementsBySource(tenantId, takeId) : []) {
    if (movement.locationId !== locationId) continue;
    bookedByTake.set(movement.productId, [...(bookedByTake.get(movement.productId) ?? []), movement]);
  }

  const differenceOf = async (productId: string, lines: readonly CountLine[]) => {
    if (!lines.some(isPending)) return quantityOf(bookedByTake.get(productId) ?? []);
    const place = { sourceId: takeId ?? adjustmentId, productId, locationId, lines };
    const { booked, toBook } = await measureCount(core, tenantId, place);
    return roundQuantity(booked + toBook);
  };
  const differences: CountDifference[] = [];
  for (const { productId, postedBaseQty, countLines } of document.items) {
    const lines = counted(productId, locationId).map(({ line }) => line);
    if (lines.length === 0) continue; // still to be counted anew
    const difference = postedBaseQty ?? (await differenceOf(productId, lines));
    differences.push({ productId, counted: countedBaseQty(lines), onPaper: countedBaseQty(countLines), difference });
  }
  return differences;
}
