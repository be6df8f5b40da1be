import { expect, test } from 'vitest';
import { panelTop } from './floating-panel';

const below = (top: number) => ({ top: `${top}px`, bottom: 'auto' });
const above = (bottom: number) => ({ top: 'auto', bottom: `${bottom}px` });

test.each([
  ['enough room below', { top: 480, bottom: 524 }, 264, below(530)],
  ['one pixel short below', { top: 481, bottom: 525 }, 264, above(325)],
  ['short on both sides, more below', { top: 100, bottom: 140 }, 700, below(146)],
])('%s', (_, trigger, expectedHeight, placement) => {
  expect(panelTop(trigger, 800, expectedHeight)).toEqual(placement);
});
