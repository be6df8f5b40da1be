import { describe, expect, it } from 'vitest';
import {
  armarDetraccionDeVenta,
  assertCodigoDetraccionEmitible,
  calcularDetraccion,
  normalizarCuentaDetraccion,
  normalizarDepositoDetraccion,
  parseTablasDetraccion,
  superaUmbralDetraccion,
} from './detraccion';

const RUC = '20100070970';
const pedido = { tipo: 'servicio', tipoLabel: 'Servicio', codigo: '037', porcentaje: 12 };
const venta = { docCliente: RUC, pedido, cuenta: '00 000 123456', totalPen: 1180 };

describe('the deposited part', () => {
  it.each([
    [1180, 12, 142, 1038],
    [512.5, 4, 21, 491.5],
    [10, 4, 0, 10],
  ])('of %d at %d%% is %d, leaving %d', (total, percentage, monto, neto) => {
    expect(calcularDetraccion(total, percentage)).toEqual({ monto, neto });
  });

  it('starts above 700 soles', () => {
    expect([superaUmbralDetraccion(700), superaUmbralDetraccion(700.01), superaUmbralDetraccion(500, 400)]).toEqual([
      false,
      true,
      true,
    ]);
  });

  it('goes onto the sale with the seller’s account', () => {
    expect(armarDetraccionDeVenta(venta)).toEqual({ ...pedido, monto: 142, cuenta: '00000123456', medioPago: '001' });
  });

  it.each([
    [{ docCliente: '40112233' }, 'La detracción va en FACTURA: el cliente necesita RUC.'],
    [{ pedido: { ...pedido, codigo: '37' } }, 'Elige el código del bien o servicio sujeto a detracción.'],
    [{ cuenta: ' ' }, 'Falta la cuenta de detracciones del Banco de la Nación'],
    [{ cuenta: '1234-' }, 'La cuenta de detracciones debe ser el número'],
    [{ pedido: { ...pedido, medioPago: 'x' } }, 'Elige el medio de pago de la detracción.'],
    [{ pedido: { ...pedido, porcentaje: 100.5 } }, 'El porcentaje de detracción debe ser mayor que 0'],
    [{ totalPen: 3 }, 'Con ese total la detracción da cero: no corresponde.'],
  ])('is refused for %j', (change, message) => {
    expect(() => armarDetraccionDeVenta({ ...venta, ...change })).toThrow(message);
  });
});

it('reads the published tables and drops what is malformed', () => {
  const tipos = [{ value: 'a', label: 'A', tasa: 12 }, { value: 'b', label: 'B', tasa: 0 }, null];
  const codigos = [
    { codigo: '037', nombre: 'Otros servicios' },
    { codigo: '0123', nombre: 'Largo' },
    { codigo: '012', nombre: 'Intermediación', soportado: false },
  ];
  const tables = parseTablasDetraccion({ tipos, codigos }, 'hoy');
  expect(tables).toMatchObject({ tipos: [{ value: 'a' }], medios_pago: [], obtenidasEn: 'hoy' });
  if (!tables) return;
  expect(assertCodigoDetraccionEmitible(tables, '037').soportado).toBe(true);
  expect(() => assertCodigoDetraccionEmitible(tables, '012')).toThrow(
    'Código 012 (Intermediación): todavía no se puede emitir.',
  );
  expect(() => assertCodigoDetraccionEmitible(tables, '999')).toThrow('El código 999 no está en el catálogo');
  expect([parseTablasDetraccion({ tipos, codigos: [{ codigo: '12' }] }), parseTablasDetraccion('x')]).toEqual([
    null,
    null,
  ]);
});

it('wants an account of digits and hyphens', () => {
  expect(normalizarCuentaDetraccion('00-000-123456')).toBe('00-000-123456');
  expect(normalizarCuentaDetraccion(null)).toBeUndefined();
  expect(() => normalizarCuentaDetraccion('1'.repeat(21))).toThrow('hasta 20 caracteres');
});

it('takes the receipt of a deposit up to today', () => {
  const today = '2026-03-01';
  expect(normalizarDepositoDetraccion({ constancia: ' 123 ', fecha: today }, today).constancia).toBe('123');
  expect(() => normalizarDepositoDetraccion({ constancia: '123', fecha: '2026-03-02' }, today)).toThrow('futura');
  expect(() => normalizarDepositoDetraccion({ constancia: ' ', fecha: today }, today)).toThrow('Escribe el N°');
});
