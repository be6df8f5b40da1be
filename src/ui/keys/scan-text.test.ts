import { expect, it } from 'vitest';
import { readScan } from './scan-text';

it.each([
  ['coca', 1, 'coca'],
  [' 3*coca ', 3, 'coca'],
  ['3 x coca', 3, 'coca'],
  ['3X coca', 3, 'coca'],
  ['2x4', 2, '4'],
  ['0*coca', 1, 'coca'],
  ['3*', 3, ''],
  ['coca 3x', 1, 'coca 3x'],
  ['2X4-PINO', 1, '2X4-PINO'],
  ['5*2X4-PINO', 5, '2X4-PINO'],
])('reads "%s" as %i of "%s"', (text, quantity, term) => {
  expect(readScan(text, (code) => code === '2X4-PINO')).toEqual({ quantity, term });
});
