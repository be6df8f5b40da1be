import { expect, it } from 'vitest';
import type { OpenLayerRow, ProductLedgerView } from '../../../../core/types/inventory-views';
import { latestMovements, lotsOf } from './useProductStock';

it('shows the latest eight movements that moved goods, and where the product stood before them', () => {
  const sale = { type: 'out', sourceType: 'sale', quantity: 1, locationId: 'tienda' };
  const rows = [
    { ...sale, movementId: 'value', sourceType: 'revaluation' },
    ...Array.from({ length: 9 }, (_, index) => ({ ...sale, movementId: `m${index}`, balanceAfter: 20 + index })),
  ];
  const shown = latestMovements(
    { rows, opening: 29, openingValue: 0 } as unknown as ProductLedgerView,
    new Map([['tienda', 5]]),
  );
  expect(shown.rows.map(({ movementId, balance }) => `${movementId}: ${balance}`)).toEqual([
    ...['m0: 5', 'm1: 6', 'm2: 7', 'm3: 8', 'm4: 9', 'm5: 10', 'm6: 11', 'm7: 12'],
  ]);
  expect(shown.opening).toBe(28);
});

it('adds up what lies of one lot in one warehouse', () => {
  const lot = (locationId: string, lotCode: string | undefined, remainingQuantity: number) =>
    ({ locationId, lotCode, remainingQuantity }) as OpenLayerRow;
  const layers = [
    lot('tienda', 'L1', 0.1),
    lot('almacen', 'L1', 5),
    lot('tienda', 'L1', 0.2),
    lot('tienda', undefined, 9),
  ];
  expect(lotsOf(layers)).toMatchObject([
    { locationId: 'tienda', remainingQuantity: 0.3 },
    { locationId: 'almacen', remainingQuantity: 5 },
  ]);
});
