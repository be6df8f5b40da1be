import { expect, test } from 'vitest';
import { panelTop } from './floating-panel';

const below = (top: number, room: number) => ({ top: `${top}px`, bottom: 'auto', '--room': `${room}px` });
const above = (bottom: number, room: number) => ({ top: 'auto', bottom: `${bottom}px`, '--room': `${room}px` });

test.each([
  ['enough room below', { top: 480, bottom: 524 }, 264, below(530, 264)],
  ['one pixel short below', { top: 481, bottom: 525 }, 264, above(325, 469)],
  ['short on both sides, more below', { top: 100, bottom: 140 }, 700, below(146, 648)],
])('%s', (_, trigger, expectedHeight, placement) => {
  expect(panelTop(trigger, 800, expectedHeight)).toEqual(placement);
});
