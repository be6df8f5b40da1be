import { describe, expect, it } from 'vitest';
import { assertCuotasDeCredito, cuotasDeFactura } from './credit-installments';

describe('cuotas', () => {
  const cuota = (fecha: string, monto: number) => ({ fecha, monto });

  it.each([
    [[], 100, 'Una factura al crédito necesita al menos una cuota.'],
    [Array(61).fill(cuota('2026-02-01', 1)), 61, 'Una factura no puede tener más de 60 cuotas.'],
    [[cuota('1/2/26', 100)], 100, 'La cuota 1 necesita una fecha de vencimiento.'],
    [[cuota('2026-01-31', 100)], 100, 'La cuota 1 tiene que vencer después de la emisión (2026-01-31).'],
    [[cuota('2026-02-01', 50), cuota('2026-03-01', 0)], 50, 'La cuota 2 necesita un monto mayor que cero.'],
    [[cuota('2026-02-01', 90)], 100, 'Las cuotas suman S/ 90.00 y tienen que sumar S/ 100.00'],
  ])('are refused (%#)', (installments, expected, message) => {
    expect(() => assertCuotasDeCredito(installments, expected, '2026-01-31')).toThrow(message);
  });

  it('may differ from the sum by less than a cent', () => {
    const halves = [cuota('2026-02-28', 500), cuota('2026-03-31', 500)];
    expect(assertCuotasDeCredito(halves, 1000.005, '2026-01-31')).toEqual(halves);
  });

  it('of a factura without any: one for what was sold on credit', () => {
    const parts = [cuotaPart('cash', 400), cuotaPart('credit', 600)];
    const factura = { payments: [{ methodCode: 'mixed', amount: 1000, splits: parts }], total: 1000 };
    const isCredit = (code: string) => code === 'credit';
    expect(cuotasDeFactura(factura, isCredit, undefined, '2026-01-31')).toEqual([cuota('2026-03-02', 600)]);
    expect(cuotasDeFactura({ ...factura, payments: [cuotaPart('cash', 1000)] }, isCredit, 30, '2026-01-31')).toEqual(
      [],
    );
  });

  const cuotaPart = (methodCode: string, amount: number) => ({ methodCode, amount });
});
