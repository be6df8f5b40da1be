import { expect, it } from 'vitest';
import type { StockMovementReadModel } from '../../types/stock';
import { countDifference } from './count-difference';

const at = (hour: number) => `2026-01-05T${hour}:00:00.000Z`;

const moved = (quantity: number, hour: number): StockMovementReadModel => ({
  tenantId: 'shop',
  movementId: at(hour),
  productId: 'arroz',
  locationId: 'tienda',
  ownership: 'owned',
  type: quantity > 0 ? 'in' : 'out',
  quantity: Math.abs(quantity),
  sourceType: 'purchase',
  sourceId: 'x',
  effectiveAt: at(hour),
  createdAt: at(hour),
  createdBy: 'ana',
});

it('a delivery after the count was registered changes nothing of what it found missing', () => {
  // Two were counted of ten and five sold since: three more had been there, and nothing was left.
  const line = {
    lineId: '1',
    quantity: 2,
    conversionFactor: 1,
    countedBy: 'ana',
    countedAt: at(10),
    appliedAt: at(12),
  };
  const before = { balance: 0, booked: -5, movements: [moved(-5, 11)] };
  expect(countDifference([line], before)).toBe(-5);
  const after = { balance: 20, booked: -5, movements: [moved(-5, 11), moved(20, 13)] };
  expect(countDifference([line], after)).toBe(-5);
});

it('registered lines belong to the count, even if the clocks of those who counted ran ahead', () => {
  const counted = { conversionFactor: 1, countedBy: 'ana', appliedAt: at(12) };
  const shelf = { ...counted, lineId: '1', quantity: 5, countedAt: at(14) };
  const storeRoom = { ...counted, lineId: '2', quantity: 3, countedAt: at(16) };
  // Two of ten were sold from the store room in between.
  expect(countDifference([shelf, storeRoom], { balance: 8, booked: 0, movements: [moved(-2, 15)] })).toBe(0);
});
