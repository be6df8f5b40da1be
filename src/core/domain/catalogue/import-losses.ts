import type { ExistingProduct, PlanContext, PlannedRow } from '../../types/product-import';
import { roundTo } from '../rounding';
import { displayCostGross, storedCostFromGross } from '../tax';
import type { SheetRow } from './import-cells';
import { unitPhrase } from './unit-catalog';

/*
 * Prices and costs are compared with each other: a supplier's price must not become what the shop charges, and what a
 * box costs must not become the cost of a bottle.
 */

type Taxes = Pick<PlanContext, 'igvCredit' | 'pricesIncludeIgv'>;

/** Whether stored costs lack the IGV that the prices have. */
const lacksIgv = ({ igvCredit, pricesIncludeIgv = true }: Taxes) => igvCredit && pricesIncludeIgv;

/**
 * Says so if a list seems to have what the shop pays and not what it charges: half of its prices are nearer to the cost
 * of the product than to its price. One such price alone may be a clearance.
 */
export function doubtAboutPrices(
  rows: readonly SheetRow[],
  productOf: (row: SheetRow) => ExistingProduct | undefined,
  taxes: Taxes,
) {
  const compared = rows.flatMap((row) => {
    const { name = '', salePrice = 0, standardCost = 0, defaultTaxRate = 0 } = productOf(row) ?? {};
    const cost = displayCostGross(standardCost, defaultTaxRate, lacksIgv(taxes));
    const price = row.tierFrom === 0 ? row.price.value : 0;
    return price > 0 && cost > 0 && cost < salePrice ? [{ name, price, isPaid: price - cost < salePrice - price }] : [];
  });
  const paid = compared.filter(({ isPaid }) => isPaid);
  const [first] = paid;
  if (!first || paid.length < compared.length / 2) return '';
  return `parecen lo que pagas al proveedor, como ${first.price} por "${first.name}" (titula "Costo" su columna; si son los tuyos, agrega otra con tus costos)`;
}

/**
 * Says so if the price doesn't cover the cost. Goods that the shop sells at a loss already stay as they are. It is an
 * error if the cost may be that of a whole box or roll. Otherwise costs rose, or the goods are cleared.
 */
export function lossOf(
  { salePrice, standardCost, defaultTaxRate, baseUnitCode }: PlannedRow,
  existing: ExistingProduct | undefined,
  taxes: Taxes,
): { error?: string; remark?: string } {
  const price = salePrice || (existing?.salePrice ?? 0);
  const cost = standardCost || (existing?.standardCost ?? 0);
  const withIgv = lacksIgv(taxes);
  const isCovered = (paid: number, taken: number) =>
    roundTo(storedCostFromGross(taken, defaultTaxRate, withIgv), 4) > paid;
  const wasCovered = !existing || isCovered(existing.standardCost, existing.salePrice);
  if (price === 0 || isCovered(cost, price) || !wasCovered) return {};
  const withTax = withIgv && defaultTaxRate > 0 ? ' con IGV' : '';
  const remark = `El precio de ${price} no cubre el costo de ${displayCostGross(cost, defaultTaxRate, withIgv)}${withTax}`;
  const isOfSeveral = standardCost >= 1.5 * (existing?.standardCost || price);
  if (!isOfSeveral) return { remark };
  return { error: `${remark}: escribe el costo por ${unitPhrase(baseUnitCode, 1)}, o sube el precio` };
}
