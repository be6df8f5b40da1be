import { expect, it } from 'vitest';
import { endsWithScan, readScan } from './scan-text';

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

it.each([
  ['7750182000123', true],
  ['3.57750182000123', true],
  ['Arroz extra7750182000123', true],
  ['1250.50', false],
  ['Leche 400', false],
])('tells whether a code was scanned into "%s"', (text, scanned) => {
  expect(endsWithScan(text)).toBe(scanned);
});
