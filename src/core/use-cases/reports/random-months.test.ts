import fc from 'fast-check';
import { expect, it } from 'vitest';
import { roundMoney } from '../../domain/rounding';
import { exchange, MONTH, moneyInGoods, openTills, PRODUCTS, run, stepOf } from '../../testing/random-days';
import type { TestShop } from '../../testing/shop';
import { getProductLedger } from '../stock/inventory-views';
import { getProfitability } from './profitability';

const rules = fc.record({
  costMethod: fc.constantFrom('AVG', 'FIFO'),
  stockRotationPolicy: fc.constantFrom('FIFO', 'FEFO'),
  taxRegime: fc.constantFrom('general', 'rus'),
  saleNegativePolicy: fc.constantFrom('block', 'allow_provisional'),
} as const);

/** The same months with every run; RUNS=2000 looks for new ones. */
const MONTHS = process.env.RUNS ? { numRuns: Number(process.env.RUNS) } : { numRuns: 30, seed: 7 };

/** What was lost leaves the stock at its cost. */
async function lostGoods({ readModelStore: store }: TestShop) {
  const losses = (await store.listStockMovements('shop')).filter(({ sourceType }) => sourceType === 'merma');
  return {
    net: losses.reduce((sum, { quantity, unitCost = 0 }) => sum + quantity * unitCost, 0),
    gross: losses.reduce((sum, { quantity, grossUnitCost = 0 }) => sum + quantity * grossUnitCost, 0),
  };
}

async function tookTheSameGoods({ readModelStore: store }: TestShop) {
  const layers = await store.listInventoryLayers('shop');
  const balances = await store.listStockBalances('shop');
  return layers.some((layer) => layer.squaredOutQuantity) || balances.some(({ quantity }) => quantity < 0);
}

/** Where the figures of a till don't add up to what was spent, but for the cents that each line rounds. */
async function missingMoney(till: TestShop, cents: number) {
  const { spent, stock, awaited } = await moneyInGoods(till);
  const lost = await lostGoods(till);
  const { cost, costAdjustment, costGross, costAdjustmentGross } = (await getProfitability(till, 'shop')).summary;
  let kardex = 0;
  for (const productId of PRODUCTS) {
    kardex += (await getProductLedger(till, 'shop', productId)).rows[0]?.balanceValue ?? 0;
  }
  const differences = {
    net: stock.net + lost.net + cost + costAdjustment - awaited - spent.net,
    gross: costGross === undefined ? 0 : stock.gross + lost.gross + costGross + costAdjustmentGross - spent.gross,
    kardex: stock.net - awaited - kardex,
  };
  return Object.entries(differences).filter(([, difference]) => Math.abs(difference) >= cents);
}

/** Sales and credit notes whose IGV isn't what is left of the total. */
async function unevenPapers({ readModelStore: store }: TestShop) {
  const papers = [...(await store.listSales('shop')), ...(await store.listSaleReturns('shop'))];
  return papers.filter(({ totals }) => roundMoney(totals.subtotal + totals.taxTotal) !== totals.total);
}

it('what was bought is in stock, sold or lost, as the report of profits and the kardex tell it', async () => {
  const month = fc.array(stepOf(MONTH), { minLength: 5, maxLength: 40, size: 'max' });
  await fc.assert(
    fc.asyncProperty(rules, month, async (config, steps) => {
      const tills = await openTills(1, config);
      for (const step of steps) await run(tills, step);
      const [till] = tills as [TestShop];
      expect(await missingMoney(till, 0.05 + 0.03 * steps.length)).toEqual([]);
      expect(await unevenPapers(till)).toEqual([]);
    }),
    MONTHS,
  );
}, 1_200_000);

it('so do they at each of three tills that hear of each other’s sales and late costs now and then', async () => {
  const days = fc.array(fc.array(stepOf(MONTH), { minLength: 2, maxLength: 12, size: 'max' }), {
    minLength: 1,
    maxLength: 4,
  });
  await fc.assert(
    fc.asyncProperty(rules, days, fc.infiniteStream(fc.nat()), async (config, apart, chance) => {
      // What covers a sale on one till while another voids it is left to people.
      const tills = await openTills(3, { ...config, saleNegativePolicy: 'block' });
      const delivery = { kind: 'receive', till: 0, which: 0, quantity: 60, cost: 7 } as const;
      const deliveries = PRODUCTS.map((productId) => ({ ...delivery, productId }));
      for (const day of [deliveries, ...apart]) {
        for (const step of day) await run(tills, step);
        await exchange(tills, () => chance.next().value);
        // Of goods that two tills took while apart it is a guess which ones are left.
        if (await tookTheSameGoods(tills[0] as TestShop)) return;
        for (const till of tills) expect(await missingMoney(till, 0.05 + 0.05 * apart.flat().length)).toEqual([]);
      }
    }),
    MONTHS,
  );
}, 1_200_000);
