import { describe, expect, it } from 'vitest';
import type { PriceOverridePolicy } from '../../types/price-lists';
import { DomainError } from '../domain-error';
import { assertPriceAllowed, resolvePriceRule } from './price-rule';

const cashier = { canOverride: false, isSupervisor: false };
const trusted = { canOverride: true, isSupervisor: false };
const supervisor = { canOverride: false, isSupervisor: true };

const outcome = (policy: PriceOverridePolicy, who: typeof cashier, unitPrice: number, listUnitPrice = 10) => {
  try {
    assertPriceAllowed({
      ...who,
      policy,
      maxDiscountPct: 10,
      listUnitPrice,
      unitPrice,
      productName: 'Arroz',
      blockBelowCost: true,
      unitCost: 7,
    });
    return 'allowed';
  } catch (error) {
    return error instanceof DomainError && error.code === 'price_authorization_required' ? 'authorization' : 'refused';
  }
};

describe('prices lowered by hand', () => {
  it.each<[PriceOverridePolicy, typeof cashier, number, string]>([
    ['off', supervisor, 9, 'refused'],
    ['free', cashier, 9, 'refused'],
    ['free', trusted, 7, 'allowed'],
    ['free', trusted, 6.99, 'authorization'],
    ['free', supervisor, 6.99, 'allowed'],
    ['supervisor', cashier, 9, 'refused'],
    ['supervisor', trusted, 9.99, 'authorization'],
    ['supervisor', supervisor, 9, 'allowed'],
    ['above_pct', trusted, 9, 'allowed'],
    ['above_pct', trusted, 8.99, 'authorization'],
    ['above_pct', supervisor, 1, 'allowed'],
    ['off', cashier, 10.004, 'allowed'],
    ['off', cashier, 9.996, 'allowed'],
    ['off', cashier, 12, 'allowed'],
  ])('under "%s", %j charging %d for 10.00: %s', (policy, who, unitPrice, expected) => {
    expect(outcome(policy, who, unitPrice)).toBe(expected);
  });

  it('compares prices of goods sold by the gram with all their decimals', () => {
    expect(outcome('free', cashier, 0.0051, 0.0135)).toBe('refused');
    expect(outcome('free', cashier, 0.0135, 0.0135)).toBe('allowed');
  });

  it('never questions a product without list price', () => {
    expect(outcome('off', cashier, 1, 0)).toBe('allowed');
  });

  it('tells the discount and the maximum', () => {
    const check = { ...trusted, policy: 'above_pct' as const, maxDiscountPct: 10, listUnitPrice: 10, unitPrice: 8.99 };
    expect(() => assertPriceAllowed({ ...check, productName: 'Arroz', blockBelowCost: false })).toThrow(
      'El descuento en "Arroz" (10.1 %) supera el máximo permitido (10.0 %) — requiere autorización de un supervisor.',
    );
  });

  it.each([
    [resolvePriceRule('supervisor', 5, 20), { policy: 'above_pct', maxDiscountPct: 20 }],
    [resolvePriceRule('off', 5, 20), { policy: 'off', maxDiscountPct: 0 }],
    [resolvePriceRule('free', 5), { policy: 'free', maxDiscountPct: 5 }],
    [resolvePriceRule('free', 5, 150), { policy: 'above_pct', maxDiscountPct: 100 }],
  ])('a worker’s own maximum: %j', (rule, expected) => {
    expect(rule).toEqual(expected);
  });
});
