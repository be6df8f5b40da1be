import { expect, it } from 'vitest';
import { codeStart } from './scan-pace';

const KNOWN = new Set(['7750182000123', '1250', 'ARZ-12']);

/** Where the code begins, in a field for a number unless told otherwise; `gaps` are those from key to key, up to Enter. */
function startOf(text: string, gaps: number | readonly number[], intoNumber = true) {
  let at = 5000;
  const moments = [at];
  for (let key = 0; key < text.length; key++) {
    at += typeof gaps === 'number' ? gaps : (gaps[key] ?? gaps.at(-1) ?? 0);
    moments.push(at);
  }
  const keys = [...text].map((key, position) => ({ key, at: moments[position] ?? 0 }));
  return codeStart(keys, at, { isKnown: (code) => KNOWN.has(code), intoNumber });
}

it.each([
  ['as fast as it can', '7750182000123', 1, 0],
  ['set to be slow', '7750182000123', 30, 0],
  ['all at once, by a machine that was busy', '9999999999999', 0, 0],
  ['held up once, by a busy machine', '9999999999999', [5, 5, 5, 120, 5], 0],
  ['in two parts, but known', '7750182000123', [5, 5, 5, 280, 5], 0],
  ['behind one digit that hands typed', '39999999999999', [80, 5], 1],
  ['with the Enter held up', '7750182000123', [...Array(12).fill(5), 120], 0],
  ['on a clock that ticks every 16 ms', 'P00060', [0, 0, 16, 0, 0, 16], 0],
  ['an own label of few digits', '1250', 10, 0],
  ['behind a quantity that hands typed', '287750182000123', [90, 140, 5], 2],
  ['behind a quantity, though nobody knows it', '289999999999999', [90, 140, 5], 2],
  ['slower than scanners are, but known', '7750182000123', 60, 0],
])('takes for a scan what comes %s', (_, text, gaps, start) => {
  expect(startOf(text, gaps)).toBe(start);
});

it.each([
  ['an amount at full speed on a number pad', '1250', 80],
  ['the same by the fastest, though a product has that number', '1250', 60],
  ['an amount of many digits', '125000', 80],
  ['an amount with its cents', '500.01', 2],
  ['a word', 'arroz', 30],
  ['a barcode read out loud', '7750182000123', 150],
  ['two digits', '12', 5],
])('leaves to hands %s', (_, text, gaps) => {
  expect(startOf(text, gaps)).toBe(-1);
});
