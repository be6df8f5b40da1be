import { expect, test } from 'vitest';
import { unitLabel, unitPhrase } from './unit-catalog';

test('units of the catalogue and of services have names, other codes stand for themselves', () => {
  expect(['kg', 'ZZ', 'caja', 'KG'].map(unitLabel)).toEqual(['Kilogramo', 'Servicio', 'caja', 'KG']);
});

test.each([
  ['gal', 2, 'galones'],
  ['blister', 3, 'blísteres'],
  ['sixpack', 2, 'six-packs'],
  ['unit', 1, 'unidad'],
  ['unit', 0, 'unidades'],
  ['kg', 1 + 1e-10, 'kilogramo'],
  ['HUR', 2, 'horas'],
  ['luz', 2, 'luces'],
  ['m2', 2.88, 'm2'],
])('%s × %d reads "%s"', (code, quantity, phrase) => {
  expect(unitPhrase(code, quantity)).toBe(phrase);
});
