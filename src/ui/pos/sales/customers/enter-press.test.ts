import { expect, it } from 'vitest';
import { createEnterPress } from './enter-press';

type Step = ['keyDown' | 'keyUp', Partial<KeyboardEvent>] | ['compositionEnd'];

const ENTER = { key: 'Enter', code: 'Enter', keyCode: 13 };
const TAKEN_ENTER = { key: 'Process', code: 'Enter', keyCode: 229 };
const UNNAMED = { key: 'Unidentified', code: '', keyCode: 0 };
const LETTER = { key: 'a', code: 'KeyA', keyCode: 65 };

const cases: [string, number, Step[]][] = [
  [
    'a plain Enter',
    1,
    [
      ['keyDown', ENTER],
      ['keyUp', ENTER],
    ],
  ],
  [
    'an Enter held down',
    1,
    [
      ['keyDown', ENTER],
      ['keyDown', { ...ENTER, repeat: true }],
      ['keyUp', ENTER],
    ],
  ],
  ['an Enter that ends a composition', 1, [['keyDown', TAKEN_ENTER], ['compositionEnd'], ['keyUp', ENTER]]],
  [
    'an Enter taken by suggestions without a composition',
    1,
    [
      ['keyDown', TAKEN_ENTER],
      ['keyUp', ENTER],
    ],
  ],
  [
    'an Enter whose press nobody recognised',
    1,
    [
      ['keyDown', UNNAMED],
      ['keyUp', ENTER],
    ],
  ],
  ['the release of the Enter that opened the dialog', 0, [['keyUp', ENTER]]],
  [
    'that Enter still held down',
    0,
    [
      ['keyDown', { ...ENTER, repeat: true }],
      ['keyUp', ENTER],
    ],
  ],
  ['a composition that ends without Enter', 0, [['keyDown', { ...LETTER, keyCode: 229 }], ['compositionEnd']]],
  [
    'two Enters in two compositions',
    2,
    [
      ['keyDown', TAKEN_ENTER],
      ['keyUp', ENTER],
      ['keyDown', TAKEN_ENTER],
      ['keyUp', ENTER],
    ],
  ],
];

it.each(cases)('%s chooses %i times', (_, times, steps) => {
  let chosen = 0;
  const press = createEnterPress(() => chosen++);
  for (const [step, event] of steps) {
    if (step === 'compositionEnd') press.compositionEnd();
    else press[step]({ preventDefault: () => undefined, ...event } as KeyboardEvent);
  }
  expect(chosen).toBe(times);
});
