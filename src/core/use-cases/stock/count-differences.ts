import { positionKey, sumBy } from '../../domain/quantity-map';
import { roundQuantity } from '../../domain/rounding';
import { countedBaseQty } from '../../domain/stock/adjustments';
import { countDifference } from '../../domain/stock/count-difference';
import { countedByPlace, isPending } from '../../domain/stock/inventory-takes';
import { cantidadConSigno } from '../../domain/stock/kardex';
import type { AdjustmentReadModel, CountDifference, CountLine } from '../../types/adjustments';
import type { CoreContext } from '../../types/context';

/** A product at a place, with all that one count found of it there. */
export interface CountedPlace {
  productId: string;
  locationId: string;
  lines: readonly CountLine[];
}

/**
 * Compares a physical count with the stock. `sourceId` is what the count's movements name: the inventory take, or the
 * document if it belongs to none. The movements are read once for all products.
 */
export async function countBesideStock({ readModelStore: store }: CoreContext, tenantId: string, sourceId: string) {
  const movements = await store.listStockMovementsBySource(tenantId, sourceId);
  const sums = sumBy(movements, ({ productId, locationId }) => positionKey(productId, locationId), cantidadConSigno);
  /** By how much the count has changed the stock so far. */
  const bookedAt = (productId: string, locationId: string) => sums.get(positionKey(productId, locationId)) ?? 0;

  return {
    movements,
    bookedAt,
    /** By how much it still has to change it. */
    async toBook({ productId, locationId, lines }: CountedPlace) {
      const moments = lines.flatMap(({ countedAt, correctedAt = countedAt }) => [countedAt, correctedAt]);
      const [first = ''] = moments.sort();
      const since = await store.listStockMovementsByProductSince(tenantId, productId, first);
      // Another count only corrected the stock, so nothing moved. Two people who can't see each other may count the same
      // shelf: what both find missing is missing once.
      const others = since.filter(
        (movement) =>
          movement.locationId === locationId &&
          movement.ownership === 'owned' &&
          movement.sourceId !== sourceId &&
          movement.sourceType !== 'conteo_fisico',
      );
      const balance = (await store.getStockBalance(tenantId, productId, locationId))?.quantity ?? 0;
      const booked = bookedAt(productId, locationId);
      return roundQuantity(countDifference(lines, { balance, booked, movements: others }) - booked);
    },
  };
}

export type CountBesideStock = Awaited<ReturnType<typeof countBesideStock>>;

/** A count that was rejected, or is made anew, changes nothing. */
const stands = ({ status }: AdjustmentReadModel) => status !== 'rejected' && status !== 'recount_requested';

/**
 * By how much a physical count changes the stock of each product in one of its documents. Until it is registered, this
 * is what it would change now; after that, what it has changed. Sheets of one take that have the same product say the
 * same.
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
  const { bookedAt, toBook } = await countBesideStock(core, tenantId, takeId ?? adjustmentId);
  const differenceOf = async (productId: string, lines: readonly CountLine[]) => {
    const more = lines.some(isPending) ? await toBook({ productId, locationId, lines }) : 0;
    return roundQuantity(bookedAt(productId, locationId) + more);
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
