import { expect, it } from 'vitest';
import { weeksOf } from './time-slices';

const at = (day: string) => `2026-${day}T05:00:00.000Z`;
const covered = (periods: Parameters<typeof weeksOf>[0]) =>
  [...weeksOf(periods, at('03-01'))].map(({ from, to }) => [from.slice(5, 10), to.slice(5, 10)]);

it.each([
  [
    'a month',
    [{ from: at('01-01'), to: at('01-20') }],
    [
      ['01-01', '01-08'],
      ['01-08', '01-15'],
      ['01-15', '01-20'],
    ],
  ],
  [
    'two that overlap, each day once',
    [
      { from: at('01-05'), to: at('01-10') },
      { from: at('01-01'), to: at('01-06') },
    ],
    [
      ['01-01', '01-06'],
      ['01-06', '01-10'],
    ],
  ],
  [
    'one inside the other',
    [
      { from: at('01-01'), to: at('01-06') },
      { from: at('01-02'), to: at('01-03') },
    ],
    [['01-01', '01-06']],
  ],
  [
    'what is still to come, at once',
    [{ from: at('02-27') }],
    [
      ['02-27', '03-06'],
      ['03-06', ''],
    ],
  ],
  ['all time', [{}], [['', '']]],
])('%s', (_, periods, weeks) => {
  expect(covered(periods)).toEqual(weeks);
});
