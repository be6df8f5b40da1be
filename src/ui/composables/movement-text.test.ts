import { expect, it, test } from 'vitest';
import { conceptoDeMovimiento, motivoEnPalabras, pasoDeHistoria } from './movement-text';

test.each([
  ['supplier_return', {}, 'Devolución al proveedor', 'Se mandó al proveedor'],
  ['supplier_return', { direccion: 'in' }, 'Volvió del proveedor', 'Volvió del proveedor'],
  ['supplier_return', { direccion: 'in', finalDelReclamo: 'repaired' }, 'Volvió reparado', 'Volvió reparado'],
  ['apartado_danado', { direccion: 'out' }, 'Apartado como dañado', 'Se apartó como dañado'],
  ['apartado_danado', { direccion: 'in' }, 'Entró a Dañados', 'Entró a Dañados'],
  ['transfer_in', { enTransito: true }, 'Transferencia (entrada)', 'Quedó en tránsito'],
  ['transfer_out', { enTransito: false }, 'Transferencia (salida)', 'Salió en traslado'],
  ['toString', {}, 'toString', 'toString'],
] as const)('%s %o reads "%s"', (sourceType, told, concept, step) => {
  expect([conceptoDeMovimiento(sourceType, told), pasoDeHistoria(sourceType, told)]).toEqual([concept, step]);
});

it('translates only the English reasons of older movements', () => {
  expect(['Sale paid', 'sale paid', undefined].map(motivoEnPalabras)).toEqual(['Venta cobrada', 'sale paid', '']);
});
