import { describe, expect, it } from 'vitest';
import type { ReorderRuleReadModel } from '../../types/reorder';
import { DEFAULT_DEMAND_PLANNING } from '../settings/tenant-config';
import {
  buildReorderSuggestions,
  computeReorderPointSuggestions,
  computeTransferSuggestions,
} from './reorder-suggestions';
import { reorderUrgency } from './reorder-urgency';

const NOW = '2026-03-10T12:00:00.000Z';
const rule = (fields: Partial<ReorderRuleReadModel>): ReorderRuleReadModel => ({
  tenantId: 'shop',
  productId: 'leche',
  locationId: 'tienda',
  minStock: 5,
  reorderPoint: 15,
  targetStock: 36,
  createdAt: NOW,
  updatedAt: NOW,
  ...fields,
});

it.each([
  [null, 'none'],
  [2, 'urgent'],
  [2.01, 'soon'],
  [5, 'soon'],
  [5.01, 'ok'],
])('%s days of cover: %s', (days, urgency) => expect(reorderUrgency(days)).toBe(urgency));

describe('reorder suggestions', () => {
  const suggest = (rules: ReorderRuleReadModel[], units: number, onHand: number, lots = new Map()) =>
    buildReorderSuggestions(
      rules,
      new Map(units ? [['leche|tienda', units]] : []),
      new Map([['leche|tienda', onHand]]),
      DEFAULT_DEMAND_PLANNING,
      lots,
      NOW,
    );

  it('levels can be proposed from past sales', () => {
    const sold = [{ productId: 'leche', locationId: 'tienda', quantity: 36 }];
    expect(computeReorderPointSuggestions(sold, DEFAULT_DEMAND_PLANNING)).toEqual([
      {
        productId: 'leche',
        locationId: 'tienda',
        unitsSold: 36,
        avgDailyDemand: 1.2,
        minStock: 4,
        reorderPoint: 12,
        targetStock: 29,
      },
    ]);
  });

  it('levels come from the rule or, without one, from sales', () => {
    expect(suggest([], 45, 20)).toMatchObject([
      { source: 'auto', minStock: 5, reorderPoint: 15, targetStock: 36, needsReorder: false, daysOfCover: 13.33 },
    ]);
    expect(suggest([rule({ reorderPoint: 20 })], 0, 20)).toMatchObject([
      { source: 'manual', needsReorder: true, suggestedQty: 16, dailyVelocity: 0, daysOfCover: null },
    ]);
    expect(suggest([], 0, 20)).toEqual([]);
  });

  it('goods that will expire before they are sold don’t count as stock', () => {
    // 1.5 are sold a day until the end of the 17th, in 7.5 days: 11.25 of the 20.
    const lots = new Map([['leche|tienda', [{ remainingQuantity: 20, expiresAt: '2026-03-17', unitCost: 2 }]]]);
    const [row] = suggest([rule({})], 45, 20, lots);
    expect(row).toMatchObject({ onHand: 20, needsReorder: true, nextExpiry: '2026-03-17' });
    expect(row?.wasteQty).toBeCloseTo(8.75);
    expect(row?.suggestedQty).toBeCloseTo(36 - 11.25);
  });

  it('the location with the greatest need gets first what others can spare', () => {
    const needs = (locationId: string, targetStock: number) => rule({ locationId, reorderPoint: 0, targetStock });
    const suggestions = suggest([needs('a', 5), needs('b', 15)], 0, 0);
    const stock = new Map([
      ['leche|norte', 30],
      ['leche|sur', 10],
    ]);
    const reorderPoints: Record<string, number> = { norte: 12, sur: 12 };
    expect(computeTransferSuggestions(suggestions, stock, (_, location) => reorderPoints[location] ?? 0)).toEqual([
      { productId: 'leche', fromLocationId: 'norte', toLocationId: 'b', quantity: 15 },
      { productId: 'leche', fromLocationId: 'norte', toLocationId: 'a', quantity: 3 },
    ]);
  });
});
