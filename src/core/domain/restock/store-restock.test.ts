import { describe, expect, it } from 'vitest';
import type { RestockCapacity, ShopFloorChange } from '../../types/store-restock';
import { computeRestockByCapacity, planRestockSources, restockCapacities } from './store-restock';

describe('planRestockSources', () => {
  it.each([
    {
      quantity: 10,
      holds: [4, 0, 9],
      plan: [
        ['a', 4],
        ['c', 6],
      ],
    },
    {
      quantity: 2.5,
      holds: [1.25, 5, 0],
      plan: [
        ['a', 1.25],
        ['b', 1.25],
      ],
    },
    {
      quantity: 20,
      holds: [4, -3, 9],
      plan: [
        ['a', 4],
        ['c', 9],
      ],
    },
    { quantity: 0, holds: [4, 4, 4], plan: [] },
  ])('$quantity from $holds', ({ quantity, holds, plan }) => {
    const sources = holds.map((held, index) => ({ locationId: 'abc'.charAt(index), quantity: held }));
    expect(planRestockSources(quantity, sources).map((part) => [part.locationId, part.quantity])).toEqual(plan);
  });
});

describe('what a shop floor needs', () => {
  const at = (time: string) => `2026-03-10T${time}:00.000Z`;
  const change = (time: string, delta: number, tipo: ShopFloorChange['tipo'] = 'venta') => ({
    at: at(time),
    productId: 'p',
    delta,
    tipo,
  });
  const needs = (inStore: number, movements: ShopFloorChange[], capacity?: RestockCapacity, ratePerDay = 0) =>
    computeRestockByCapacity({
      capacities: new Map(capacity && [['p', capacity]]),
      movements,
      inStore: new Map([['p', inStore]]),
      inBackroom: new Map([['p', 5]]),
      ratePerDay: new Map([['p', ratePerDay]]),
      minutes: { outOfStockMinutes: 5, normalMinutes: 15 },
      nowISO: at('12:00'),
    })[0];
  const declared = (capacity: number, reorderPoint?: number): RestockCapacity => ({
    capacity,
    basis: 'capacidad',
    ...(reorderPoint && { reorderPoint }),
  });

  it('is refilled up to its capacity, as soon as anything is missing', () => {
    const sales = [change('11:50', -1), change('11:55', -2)];
    expect(needs(7, sales, declared(10))).toMatchObject({
      toRestock: 3,
      reference: 10,
      late: false,
      urgency: 'normal',
    });
    expect(needs(7, sales, declared(10))?.openSince).toBe(at('11:50'));
    expect(needs(10, [], declared(10))).toBeUndefined();
  });

  it('is refilled once its reorder point is reached; one that isn’t below the capacity is ignored', () => {
    const sales = [change('11:30', -4), change('11:40', -2), change('11:50', -1)];
    expect(needs(5, sales, declared(10, 4))).toBeUndefined();
    expect(needs(3, sales, declared(10, 4))).toMatchObject({ toRestock: 7, openSince: at('11:40'), late: true });
    expect(needs(9, sales, declared(10, 10))).toMatchObject({ toRestock: 1 });
  });

  it('is refilled with what was sold and not brought since, if its capacity isn’t known', () => {
    const changes = [
      change('09:00', -6),
      change('10:00', 4, 'entrada'),
      change('11:00', -3),
      change('11:10', -1, 'otro'),
    ];
    expect(needs(8, changes)).toMatchObject({ toRestock: 5, reference: 13, basis: 'vendido', shortInBackroom: false });
    expect(needs(8, changes)?.openSince).toBe(at('11:00'));
    expect(needs(8, [...changes, change('11:30', 20, 'entrada')])).toBeUndefined();
  });

  it('is late when the shelf has been empty too long, counted from when it ran out', () => {
    const soldOut = (time: string) => needs(0, [change('11:50', 3, 'entrada'), change(time, -3)], declared(3));
    expect(soldOut('11:53')).toMatchObject({ urgency: 'agotado', late: true, outOfStockSince: at('11:53') });
    expect(soldOut('11:56')).toMatchObject({ urgency: 'agotado', late: false });
    expect(needs(0, [], declared(3))).toMatchObject({ late: true });
  });

  it('runs low when less than a day of sales is left', () => {
    const sales = [change('11:59', -1)];
    expect(needs(2, sales, declared(10), 2)?.urgency).toBe('bajo');
    expect(needs(3, sales, declared(10), 2)?.urgency).toBe('normal');
  });

  it('a declared capacity is used rather than the one that was seen', () => {
    const reference = {
      tenantId: 't',
      referenceId: 'r',
      siteId: 's',
      locationId: 'tienda',
      takenAt: at('08:00'),
      takenBy: 'u',
      source: 'tienda_completa',
      levels: { p: 8, q: 5, none: 0 },
    };
    const rule = { tenantId: 't', minStock: 0, createdAt: at('08:00'), updatedAt: at('08:00') };
    const capacities = restockCapacities(
      reference,
      [
        { ...rule, productId: 'p', locationId: 'tienda', targetStock: 12, reorderPoint: 3 },
        { ...rule, productId: 'q', locationId: 'tienda', targetStock: 0, reorderPoint: 0 },
        { ...rule, productId: 'q', locationId: 'almacen', targetStock: 90, reorderPoint: 9 },
      ],
      'tienda',
    );
    expect(Object.fromEntries(capacities)).toEqual({
      p: { capacity: 12, reorderPoint: 3, basis: 'capacidad' },
      q: { capacity: 5, basis: 'foto' },
    });
  });
});
