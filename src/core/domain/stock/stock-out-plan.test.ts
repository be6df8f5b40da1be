import { describe, expect, it } from 'vitest';
import { aLayer, aSaleLine } from '../../testing/records';
import type { ProductReadModel } from '../../types/products';
import type { InventoryLayerReadModel, StockBalanceReadModel } from '../../types/stock';
import type { TenantConfig } from '../../types/tenant-config';
import { coveredLine } from './negative-sales';
import { costedLine, goodsAtLocation, missingQuantity, planLine } from './stock-out-plan';

type Rules = Pick<TenantConfig, 'costMethod' | 'stockRotationPolicy'>;
type Product = Pick<ProductReadModel, 'trackingMode' | 'esPerecedero' | 'standardCost'>;

const fifo: Rules = { costMethod: 'FIFO', stockRotationPolicy: 'FIFO' };
const average: Rules = { ...fifo, costMethod: 'AVG' };
const product = (fields: Partial<Product> = {}): Product => ({
  trackingMode: 'none',
  esPerecedero: false,
  standardCost: 0,
  ...fields,
});

let day = 0;
const layer = (quantity: number, unitCost: number, fields: Partial<InventoryLayerReadModel> = {}) => {
  day += 1;
  const at = `2026-02-01T00:00:00.${String(day).padStart(3, '0')}Z`;
  return aLayer(`layer-${day}`, {
    originalQuantity: quantity,
    remainingQuantity: quantity,
    unitCost,
    grossUnitCost: unitCost * 1.18,
    effectiveAt: at,
    createdAt: at,
    ...fields,
  });
};
const consigned = (agreementId: string) => ({ ownership: 'consigned', consignmentAgreementId: agreementId }) as const;

/** One balance for the layers of each owner. It says that all their goods are there. */
const balancesOf = (layers: InventoryLayerReadModel[]): StockBalanceReadModel[] =>
  [...new Set(layers.map((one) => one.consignmentAgreementId))].map((consignmentAgreementId) => ({
    tenantId: 'shop',
    productId: 'leche',
    locationId: 'tienda',
    ownership: consignmentAgreementId ? 'consigned' : 'owned',
    consignmentAgreementId,
    quantity: layers
      .filter((one) => one.consignmentAgreementId === consignmentAgreementId)
      .reduce((sum, one) => sum + one.remainingQuantity, 0),
    updatedAt: '',
  }));

const find = (layers: InventoryLayerReadModel[], rules: Rules, of = product(), balances = balancesOf(layers)) =>
  goodsAtLocation(balances, layers, of, rules);

describe('what a line takes', () => {
  it('is the business’s own first, then consigned goods agreement by agreement', () => {
    const stock = [layer(4, 5, consigned('A2')), layer(1, 5, consigned('A1')), layer(3, 5)];
    const plan = planLine(find(stock, fifo).layers, 6, undefined, product(), fifo);
    expect(plan.allocations.map((one) => [one.consignmentAgreementId, one.quantity])).toEqual([
      [undefined, 3],
      ['A1', 1],
      ['A2', 2],
    ]);
  });

  it('leaves by expiry date but has the cost of the oldest goods, and the next line goes on from there in both', () => {
    const rules: Rules = { costMethod: 'FIFO', stockRotationPolicy: 'FEFO' };
    const stock = [layer(1, 10), layer(2, 20, { expiresAt: '2026-05-01' }), layer(2, 30, { expiresAt: '2026-04-01' })];
    const { layers } = find(stock, rules, product({ esPerecedero: true }));
    const first = planLine(layers, 2, undefined, product({ esPerecedero: true }), rules);
    const second = planLine(layers, 3, undefined, product({ esPerecedero: true }), rules);
    expect(first.allocations.map((one) => [one.layerId, one.quantity])).toEqual([[stock[2]?.layerId, 2]]);
    expect(second.allocations.map((one) => [one.layerId, one.quantity])).toEqual([
      [stock[1]?.layerId, 2],
      [stock[0]?.layerId, 1],
    ]);
    expect([first.lineCost, second.lineCost]).toEqual([10 + 20, 20 + 30 + 30]);
  });

  it('is never more than the balance, even if two tills sold the same goods while offline', () => {
    const stock = [layer(10, 5)];
    const [balance] = balancesOf(stock);
    if (!balance) throw new Error('no balance');
    const { layers } = find(stock, fifo, product(), [{ ...balance, quantity: 4 }]);
    expect([missingQuantity(layers, 4), missingQuantity(layers, 5)]).toEqual([0, 1]);
  });

  it('is exactly the units whose serials are named', () => {
    const phone = product({ trackingMode: 'serial' });
    const stock = [
      layer(2, 100, { serialNumbers: ['A', 'B'] }),
      layer(1, 130, { serialNumbers: ['C'], grossUnitCost: undefined }),
    ];
    const { layers } = find(stock, average, phone);
    expect(() => planLine(layers, 2, ['A'], phone, average)).toThrow('una serie por unidad');
    expect(() => planLine(layers, 1, ['Z'], phone, average)).toThrow('La serie Z no está en stock.');
    const plan = planLine(layers, 2, [' C', 'A'], phone, average);
    expect(plan.allocations.map((one) => one.serialNumbers)).toEqual([['C'], ['A']]);
    expect(plan).toMatchObject({ lineCost: 230 });
    expect(plan.lineCostGross).toBeUndefined();
    expect(() => planLine(layers, 1, ['A'], phone, average)).toThrow('La serie A no está en stock.');
  });
});

describe('what a line costs', () => {
  const twoLayers = () => [layer(1, 10), layer(3, 20)];

  it.each([
    ['the average of all that is there', average, 0, 35],
    ['the standard cost', { ...fifo, costMethod: 'STANDARD' } as const, 7.5, 15],
    ['the average where the standard is unknown', { ...fifo, costMethod: 'STANDARD' } as const, 0, 35],
    ['the oldest', fifo, 0, 30],
  ])('%s', (_method, rules, standardCost, cost) => {
    const { layers } = find(twoLayers(), rules);
    expect(planLine(layers, 2, undefined, product({ standardCost }), rules).lineCost).toBe(cost);
  });

  it('uses the average of what was there before the sale for every line', () => {
    const { layers } = find(twoLayers(), average);
    const lines = [1, 3].map((quantity) => planLine(layers, quantity, undefined, product(), average));
    expect(lines.map((line) => line.lineCost)).toEqual([17.5, 52.5]);
    expect(lines.map((line) => line.lineCostGross)).toEqual([20.65, 61.95]);
  });

  it.each([
    ['the latest cost', [layer(1, 10), layer(1, 12)], 3, { unitCost: 12, basis: 'last_cost' }, 22 + 24],
    ['the standard where nothing is left', [], 3, { unitCost: 3, basis: 'standard' }, 12],
    ['nothing where nobody knows', [], 0, { unitCost: 0, basis: 'zero' }, 0],
  ])('estimates goods that haven’t arrived: %s', (_case, stock, standardCost, estimate, cost) => {
    const { layers } = find(stock, average);
    const plan = planLine(layers, 4, undefined, product({ standardCost }), average);
    expect(plan.shortfall).toEqual({ quantity: stock.length > 0 ? 2 : 4, ...estimate });
    expect(plan.lineCost).toBe(cost);
  });
});

it('a line handed over in parts adds up what each part cost', () => {
  const part = (lineCost: number, quantity: number, unitCost: number) => ({
    allocations: [],
    lineCost,
    shortfall: { quantity, unitCost, basis: 'last_cost' as const },
  });
  const sold = costedLine(costedLine(aSaleLine('leche'), part(10, 1, 10)), part(60, 3, 20));
  expect(sold).toMatchObject({
    lineCost: 70,
    provisionalQuantity: 4,
    provisionalUnitCost: 17.5,
    provisionalReconciledQuantity: 0,
  });
  const paid = costedLine(aSaleLine('leche'), { allocations: [], lineCost: 5, lineCostGross: 6 });
  expect(costedLine(paid, { allocations: [], lineCost: 5, lineCostGross: 6 }).lineCostGross).toBe(12);
  expect(costedLine(paid, { allocations: [], lineCost: 5 })).not.toHaveProperty('lineCostGross');

  // Two more are sold while they aren't there. Those that come for them cost 7 each, tax included.
  const short = costedLine(paid, { ...part(8, 2, 4), lineCostGross: 0 });
  expect(short.lineCostGross).toBeUndefined();
  const covered = coveredLine(short, [{ quantity: 2, unitCost: 5, grossUnitCost: 7 }]);
  const whole = costedLine(covered, { allocations: [], lineCost: 5, lineCostGross: 6 });
  expect(whole).toMatchObject({ lineCost: 5 + 10 + 5, lineCostGross: 6 + 14 + 6 });
  expect(coveredLine(whole, [{ quantity: 2, unitCost: 5, grossUnitCost: 8 }]).lineCostGross).toBe(6 + 16 + 6);
});
