import { expect, it } from 'vitest';
import { enterStock, openTestTill, sell, stockProduct, units } from '../../testing/selling';
import { createTestShop, type TestShop } from '../../testing/shop';
import type { TenantConfig } from '../../types/tenant-config';
import { devolverVenta } from '../documents/returns';
import { getProfitability } from './profitability';

interface Bought {
  quantity: number;
  unitCost: number;
  expiresAt?: string;
}

/** A shop that bought rice in two deliveries; as paid it cost twice as much. */
async function shopWith(bought: readonly Bought[], config: Partial<TenantConfig> = {}) {
  const shop = await createTestShop({ config });
  await openTestTill(shop);
  await stockProduct(shop, 'arroz', 0, { esPerecedero: bought.some(({ expiresAt }) => expiresAt), standardCost: 4 });
  for (const { quantity, unitCost, expiresAt } of bought) {
    await enterStock(shop, 'arroz', quantity, { unitCost, grossUnitCost: unitCost * 2, expiresAt });
  }
  return shop;
}

const costOf = async (shop: TestShop) => {
  const { cost, costGross, costAdjustment } = (await getProfitability(shop, 'shop')).summary;
  return { cost, costGross, costAdjustment };
};

it.each([
  ['mean cost', { costMethod: 'AVG' }, [], 120],
  ['the first to expire leave', { costMethod: 'FIFO', stockRotationPolicy: 'FEFO' }, ['2099-02-01', '2099-01-01'], 120],
  ['standard cost', { costMethod: 'STANDARD' }, [], 80],
] as const)('goods that are all sold cost what was paid for them: %s', async (_, config, expiries, cost) => {
  const [earlier, later] = expiries;
  const bought = [
    { quantity: 10, unitCost: 5, expiresAt: earlier },
    { quantity: 10, unitCost: 7, expiresAt: later },
  ];
  const shop = await shopWith(bought, config);
  for (let sale = 0; sale < 4; sale++) await sell(shop, [units('arroz', 5)]);
  expect((await costOf(shop)).cost).toBe(cost);
});

it.each([
  ['two of each sold, two back', { each: 2, later: 10, sold: 4, back: 2 }, 20],
  ['four of ten sold, all four back', { each: 10, later: 8, sold: 4, back: 4 }, 0],
])('a return takes off what its goods count for in stock again: %s', async (_, { each, later, sold, back }, cost) => {
  const shop = await shopWith([
    { quantity: each, unitCost: 5 },
    { quantity: each, unitCost: later },
  ]);
  const { saleId } = await sell(shop, [units('arroz', sold)]);
  const lines = [{ saleLineIndex: 0, quantity: back }];
  const { restockCost } = await devolverVenta(shop, { ...shop.as('supervisor'), terminalSeries: '01', saleId, lines });
  expect(restockCost).toBe(back * 5);
  expect(await costOf(shop)).toEqual({ cost, costGross: cost * 2, costAdjustment: 0 });
});
