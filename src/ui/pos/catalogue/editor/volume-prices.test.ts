import { expect, it } from 'vitest';
import { newPresentation, newTier } from './product-form';
import { equivalence, priceLadder, tierUnits } from './volume-prices';

const money = (amount: number) => `S/ ${amount.toFixed(2)}`;
const tier = (unitCode: string, min: number, price: number) => ({ ...newTier(unitCode), min, price });

const form = {
  baseUnitCode: 'unit',
  presentations: [{ ...newPresentation(), factor: 12 }],
  priceTiers: [tier('unit', 100, 2), tier('unit', 12, 2.2), tier('box', 1, 25), newTier('box')],
};

it('lists the price steps from the smallest quantity on, without half-filled ones', () => {
  expect(priceLadder(form).map(({ from, each }) => `${from}: ${each}`)).toEqual([
    'Desde 1 caja: cada caja',
    'Desde 12 unidades: cada unidad',
    'Desde 100 unidades: cada unidad',
  ]);
  expect(tierUnits(form).map(({ label }) => label)).toEqual(['Unidad (base)', 'Caja']);
});

it('converts a price step to base units', () => {
  expect(equivalence(tier('unit', 12, 2.2), form, money)).toBe('S/ 2.20 por unidad');
  expect(equivalence(tier('box', 2, 25), form, money)).toBe('= 24 unidades · S/ 2.08 por unidad');
  expect(equivalence(tier('bag', 2, 25), form, money)).toBe('');
});
