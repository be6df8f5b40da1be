import { expect, it } from 'vitest';
import { roundQuantity } from '../../core/domain/rounding';
import { openTestWindow } from '../stores/testing';
import { useCostDisplay } from './useCostDisplay';

await openTestWindow({});

it('keeps the cost of a gram when its field is saved untouched', () => {
  const { grossOf, typedFromStored, storedFromTyped } = useCostDisplay();
  expect([grossOf(0.0104, 0.18), typedFromStored(0.0104, 0.18)]).toEqual([0.01, 0.0123]);
  expect(roundQuantity(storedFromTyped(0.0123, 0.18))).toBe(0.0104);
});
