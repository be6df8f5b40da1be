import { expect, it } from 'vitest';
import { lotsInOrder, lotWhereUnitsEnd, unitsThrough } from './lot-reach';

const lot = (expiresAt: string, remainingQuantity: number) => ({ expiresAt, remainingQuantity });

it('reaches lots in the order in which they expire, without the empty ones', () => {
  const lots = lotsInOrder([lot('2026-09-20', 20), lot('2026-09-07', 10), lot('2026-09-01', 0), lot('2026-09-12', 20)]);
  expect(lots.map(({ expiresAt }) => expiresAt)).toEqual(['2026-09-07', '2026-09-12', '2026-09-20']);
  expect([-1, 0, 1, 2].map((position) => unitsThrough(lots, position))).toEqual([0, 10, 30, 50]);
  expect([10, 11, 37, 80].map((units) => lotWhereUnitsEnd(lots, units))).toEqual([0, 1, 2, 2]);
});
