import { expect, it } from 'vitest';
import type { StoreCapacityRow } from '../../../../core/types/store-restock';
import {
  capacityOf,
  isChanged,
  rateText,
  suggestedCapacity,
  suggestedReorderPoint,
  toSave,
  whyCapacity,
  withSuggestion,
} from './capacity-rows';

const row = (fields: Partial<StoreCapacityRow>): StoreCapacityRow => ({
  productId: 'cola',
  inStore: 5,
  ratePerDay: 3,
  basis: 'vendido',
  ...fields,
});

it.each([
  [0, '—'],
  [0.6, '1 cada 2 días'],
  [0.8, '1 al día'],
  [2, '2 al día'],
  [2.46, '2.5 al día'],
])('shows %d sold a day as "%s"', (rate, text) => {
  expect(rateText(rate)).toBe(text);
});

it('suggests the most that the shelf has held', () => {
  expect([
    suggestedCapacity(row({ maxInStore: 12 })),
    suggestedCapacity(row({})),
    suggestedCapacity(row({ inStore: -2 })),
  ]).toEqual([12, 5, 0]);
  expect(whyCapacity(row({ maxInStore: 12 }))).toContain('Este mes llegó a haber 12');
  expect(whyCapacity(row({}))).toContain('Hoy hay 5');
});

it.each([
  [3, 2, 6],
  [3, 7, 0],
  [0.1, 1, 1],
  [0, 2, 0],
])('sold %d a day, with a round every %d days, a shelf of 10 is refilled at %d', (ratePerDay, days, level) => {
  expect(suggestedReorderPoint(row({ ratePerDay }), 10, days)).toBe(level);
});

it('counts a capacity from the photo as changed once it was entered, a declared one only when it differs', () => {
  const entered = { capacity: 10, reorderPoint: 0 };
  expect(isChanged(row({ basis: 'foto', capacity: 10 }), undefined)).toBe(false);
  expect(isChanged(row({ basis: 'foto', capacity: 10 }), entered)).toBe(true);
  expect(isChanged(row({ basis: 'capacidad', capacity: 10 }), entered)).toBe(false);
  expect(isChanged(row({ basis: 'capacidad', capacity: 10, reorderPoint: 4 }), entered)).toBe(true);
});

it('removes a capacity together with its level', () => {
  const edit = { capacity: 0, reorderPoint: 4 };
  const declared = row({ basis: 'capacidad', capacity: 10, reorderPoint: 4 });
  expect(capacityOf(declared, edit)).toEqual({ capacity: 0, reorderPoint: 0 });
  expect(toSave(declared, edit)).toEqual({ productId: 'cola', capacity: 0 });
});

it('sets a suggested capacity together with a refill level below it', () => {
  expect(withSuggestion(row({ maxInStore: 12 }), undefined, 2)).toEqual({ capacity: 12, reorderPoint: 6 });
  expect(withSuggestion(row({ maxInStore: 12 }), { capacity: 20, reorderPoint: 15 }, 2)).toEqual({
    capacity: 12,
    reorderPoint: 0,
  });
});
