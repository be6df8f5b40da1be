import { expect, it } from 'vitest';
import { readCommand } from './command-text';

it.each([
  ['coca', 1, 'coca'],
  [' 3*coca ', 3, 'coca'],
  ['3 x coca', 3, 'coca'],
  ['3X coca', 3, 'coca'],
  ['2x4', 2, '4'],
  ['0*coca', 1, 'coca'],
  ['3*', 3, ''],
  ['coca 3x', 1, 'coca 3x'],
  ['90x60', 1, '90x60'],
])('reads "%s" as %i of "%s"', (text, quantity, term) => {
  expect(readCommand(text, (code) => code === '90x60')).toEqual({ quantity, term });
});
