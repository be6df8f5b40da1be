import { expect, it } from 'vitest';
import { etiquetaAlmacen } from './location-labels';

it.each([
  ['Tienda', 'T1', 'Tienda · T1'],
  ['Almacén', 'ALMACEN', 'Almacén'],
  ['En tránsito', '__TRANSITO__', 'En tránsito'],
])('labels "%s" of code "%s" as "%s"', (name, code, label) => {
  expect(etiquetaAlmacen([], { name, code })).toBe(label);
});
