import { expect, it } from 'vitest';
import type { OpenLayerRow } from '../../../../core/types/inventory-views';
import { lotsOf } from './useProductStock';

it('adds up the stock of each lot in each warehouse', () => {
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
