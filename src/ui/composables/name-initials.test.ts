import { expect, it } from 'vitest';
import { initialsOf } from './name-initials';

it.each([
  ['José Pérez Quispe', 'JQ'],
  ['bodega', 'BO'],
  ['X', 'X'],
  [' ', ''],
])('"%s" has the initials "%s"', (name, initials) => {
  expect(initialsOf(name)).toBe(initials);
});
