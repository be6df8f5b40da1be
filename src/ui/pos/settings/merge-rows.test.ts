import { expect, it } from 'vitest';
import { changedFields } from '../../composables/changed-fields';
import { mergeRows } from './merge-rows';

it('tells the fields that somebody changed', () => {
  const before = { name: 'Bodega', days: 30, fees: { other: 5, damaged: 1 }, cap: undefined as number | undefined };
  expect(changedFields(before, { ...before, fees: { damaged: 1, other: 5 } })).toEqual({});
  expect(changedFields(before, { ...before, days: 0, cap: 20 })).toEqual({ days: 0, cap: 20 });
  expect(changedFields({ ...before, cap: 20 }, before)).toEqual({ cap: undefined });
});

interface Row {
  code: string;
  name: string;
  cap?: number;
}
const cash = { code: 'cash', name: 'Efectivo' };
const card = { code: 'card', name: 'Tarjeta' };
const yape = { code: 'yape', name: 'Yape' };

it.each<[string, Row[], Row[], Row[]]>([
  [
    'nobody else changed anything',
    [card, { ...cash, cap: 50 }, yape],
    [cash, card],
    [card, { ...cash, cap: 50 }, yape],
  ],
  [
    'another till renamed the same row',
    [{ ...cash, cap: 50 }, card],
    [{ ...cash, name: 'Soles' }, card],
    [{ code: 'cash', name: 'Soles', cap: 50 }, card],
  ],
  ['another till added a row', [cash, { ...card, cap: 1 }], [cash, card, yape], [cash, { ...card, cap: 1 }, yape]],
  ['another till took a row away', [{ ...cash, cap: 50 }, card], [cash], [{ ...cash, cap: 50 }]],
  ['another till took the changed row away', [{ ...cash, cap: 50 }, card], [card], [{ ...cash, cap: 50 }, card]],
  ['the user took a row away', [card], [{ ...cash, cap: 9 }, card], [card]],
  ['both added the same row, which the core refuses', [cash, card, yape], [cash, card, yape], [cash, card, yape, yape]],
])('applies the user’s changes to the newest state of a list: %s', (_, after, now, merged) => {
  expect(mergeRows([cash, card], after, now, ({ code }) => code)).toEqual(merged);
});
