import { expect, it } from 'vitest';
import type { Shape } from '../types/shapes';
import { isOfKind } from './kinds';

const LINE: Shape = { record: { quantity: 'number', name: { oneOf: ['text', 'absent'] } } };
const SALE: Shape = {
  record: {
    status: { oneOf: [{ word: 'open' }, { word: 'paid' }] },
    createdAt: 'text',
    expiresAt: 'text',
    items: { list: LINE },
    levels: { record: {}, rest: 'number' },
  },
};

it.each([
  [{ status: 'paid', createdAt: '2026-01-05T10:00:00.000Z', items: [{ quantity: 1, name: 'Arroz' }] }, true],
  // What an older till leaves out, and what a newer one adds.
  [{ items: [{}], levels: null }, true],
  [{ status: 'on the road', drone: { speed: 9 } }, true],
  [{ expiresAt: 'fin de mes' }, true],
  [{ status: 7 }, false],
  [{ createdAt: 'ayer' }, false],
  [{ items: {} }, false],
  [{ items: [null] }, false],
  [{ items: [{ quantity: '1' }] }, false],
  [{ levels: { arroz: 'mucho' } }, false],
  [[], false],
])('%j fits the shape of a sale: %s', (value, is) => {
  expect(isOfKind(SALE, value)).toBe(is);
});
