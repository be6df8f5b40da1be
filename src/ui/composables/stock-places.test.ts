import { expect, it } from 'vitest';
import { saldosPorAlmacen, stockPorAlmacen, useTandasDeStock } from './stock-places';

it('calculates the earlier stock of each warehouse back from today’s', () => {
  const moved = (locationId: string, type: 'in' | 'out', quantity: number, sourceType = 'sale' as const) => ({
    locationId,
    type,
    quantity,
    sourceType,
  });
  const balances = stockPorAlmacen([
    { locationId: 'tienda', quantity: 0.1 },
    { locationId: 'tienda', quantity: 0.2 },
  ]);
  const movements = [
    moved('tienda', 'out', 1),
    { ...moved('tienda', 'in', 9), sourceType: 'negative_fill' as const },
    moved('almacen', 'in', 5),
    moved('tienda', 'in', 3),
  ];
  const { despues, antes } = saldosPorAlmacen(movements, balances);
  expect(despues).toEqual([0.3, 1.3, 0, 1.3]);
  expect([...antes]).toEqual([
    ['tienda', -1.7],
    ['almacen', -5],
  ]);
  expect(balances.get('tienda')).toBe(0.3);
});

it('tells where goods came from', () => {
  const { tandasDe, origenEnPalabras } = useTandasDeStock();
  const layers = [{ remainingQuantity: 0 }, { remainingQuantity: 2, originSourceType: 'transfer_in' as const }];
  expect(tandasDe(layers).map(origenEnPalabras)).toEqual(['Traslado']);
  expect(origenEnPalabras({})).toBe('Ver su historia');
});
