import { roundMoney } from '../../domain/rounding';
import { coveredLine } from '../../domain/stock/negative-sales';
import type { ReadModelStore } from '../../types/read-model-store';
import type { SaleReadModel } from '../../types/sales';

/**
 * Some goods of a sale may have been sold before they arrived. This adds what this terminal knows of the goods that
 * came for them later: how many, and what they cost.
 */
export async function withCovers(store: ReadModelStore, sale: SaleReadModel): Promise<SaleReadModel> {
  if (!sale.items.some((line) => line.provisionalQuantity)) return sale;
  const movements = await store.listStockMovementsBySource(sale.tenantId, sale.saleId);
  const covers = movements.filter(({ sourceType, type }) => sourceType === 'negative_fill' && type === 'out');
  if (covers.length === 0) return sale;
  const items = sale.items.map((line, index) =>
    coveredLine(
      line,
      covers.filter((cover) => cover.productId === line.productId && cover.sourceLineId === String(index + 1)),
    ),
  );
  const change = items.reduce((sum, line, index) => sum + (line.lineCost ?? 0) - (sale.items[index]?.lineCost ?? 0), 0);
  return { ...sale, items, costOfGoodsSold: roundMoney((sale.costOfGoodsSold ?? 0) + change) };
}
