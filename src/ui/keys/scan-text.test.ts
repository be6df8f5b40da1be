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
  ['12.5*cable', 12.5, 'cable'],
  ['0,35 * clavo', 0.35, 'clavo'],
  ['2.5x16 cable', 1, '2.5x16 cable'],
  ['coca 3x', 1, 'coca 3x'],
  ['2X4-PINO', 1, '2X4-PINO'],
  ['5*2X4-PINO', 5, '2X4-PINO'],
])('reads "%s" as %d of "%s"', (text, quantity, term) => {
  expect(readScan(text, (code) => code === '2X4-PINO')).toEqual({ quantity, term });
});
