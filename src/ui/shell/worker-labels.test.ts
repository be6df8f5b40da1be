import { expect, test } from 'vitest';
import { initials, roleLabel } from './worker-labels';

test.each([
  ['  Ana   María  Quispe ', 'AM'],
  ['luis', 'L'],
  ['  ', '?'],
])('initials of "%s"', (name, expected) => {
  expect(initials(name)).toBe(expected);
});

test('a role that this version doesn’t know is shown as it is', () => {
  expect([roleLabel('stocker'), roleLabel('constructor')]).toEqual(['Repositor', 'constructor']);
});
