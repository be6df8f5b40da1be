import { expect, it } from 'vitest';
import type { ProductLedgerViewRow } from '../../core/types/inventory-views';
import { latestMovements } from './latest-movements';

it('shows the latest movements that moved goods, and the product’s stock before them', () => {
  const sale = { type: 'out', sourceType: 'sale', quantity: 1, locationId: 'tienda' };
  const rows = [
    { ...sale, movementId: 'value', sourceType: 'revaluation' },
    ...Array.from({ length: 9 }, (_, index) => ({ ...sale, movementId: `m${index}`, balanceAfter: 20 + index })),
  ] as ProductLedgerViewRow[];
  const shown = latestMovements({ rows, opening: 29 }, new Map([['tienda', 5]]), 8);
  expect(shown.rows.map(({ movementId, balance }) => `${movementId}: ${balance}`)).toEqual([
    ...['m0: 5', 'm1: 6', 'm2: 7', 'm3: 8', 'm4: 9', 'm5: 10', 'm6: 11', 'm7: 12'],
  ]);
  expect(shown.opening).toBe(28);
  expect(latestMovements({ rows, opening: 29 }, new Map(), 12).opening).toBe(29);
});
