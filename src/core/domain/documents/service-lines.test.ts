import { expect, it } from 'vitest';
import { assertLineaDeServicio } from './service-lines';

it.each([
  [{}, undefined],
  [{ productId: 'p1' }, 'Una línea de servicio no lleva producto del catálogo.'],
  [{ name: ' ' }, 'Cada servicio necesita una descripción.'],
  [{ name: 'x'.repeat(501) }, 'La descripción del servicio no puede pasar de 500 caracteres.'],
  [{ unitCode: 'unit' }, 'Un servicio se factura por servicio (ZZ) o por hora (HUR).'],
  [{ kind: undefined, productId: 'p1', unitCode: 'unit' }, undefined],
])('a service line with %j: %s', (change, message) => {
  const check = () =>
    assertLineaDeServicio({ kind: 'service', productId: 'servicio', name: 'Flete', unitCode: 'ZZ', ...change });
  if (message) expect(check).toThrow(message);
  else expect(check).not.toThrow();
});
