import { expect, test } from 'vitest';
import { avisosDeFactura, condicionDePago, cuotasParaTicket } from './payment-terms';

const detraction = {
  tipo: 'servicio',
  tipoLabel: 'Servicio',
  codigo: '037',
  porcentaje: 12,
  monto: 180,
  cuenta: '00-123-456789',
  medioPago: '001',
};
const creditInstallments = [
  { fecha: '2025-04-15', monto: 700 },
  { fecha: '2025-05-15', monto: 620 },
];

test('a factura with detracción says what the bank gets, when the rest is due and how much that is', () => {
  expect(avisosDeFactura({ detraction, creditInstallments }, 1500, 'S/')).toEqual({
    avisosTitulo: 'OPERACIÓN SUJETA A DETRACCIÓN',
    avisos: [
      { label: 'Detracción 12 % (037)', value: 'S/ 180.00' },
      { label: 'Cta. Banco de la Nación', value: '00-123-456789' },
      { label: 'Cuota 1 · vence 15/04/2025', value: 'S/ 700.00' },
      { label: 'Cuota 2 · vence 15/05/2025', value: 'S/ 620.00' },
      { label: 'NETO A PAGAR', value: 'S/ 1320.00', strong: true },
    ],
  });
  expect(avisosDeFactura({ creditInstallments }, 1320, 'S/').avisosTitulo).toBe('FORMA DE PAGO: CRÉDITO');
  expect(avisosDeFactura({}, 1500, 'S/')).toEqual({});
});

test('only installments, or a credit method without detracción, make a sale on credit', () => {
  expect(condicionDePago({ detraction }, true)).toBe('Contado');
  expect(condicionDePago({ detraction, creditInstallments }, false)).toBe('Crédito');
  expect(condicionDePago({}, true)).toBe('Crédito');
  expect(condicionDePago({ creditInstallments: [] }, false)).toBe('Contado');
});

test('the term of a factura on credit begins on its own day in Lima; a boleta gets no installments by itself', () => {
  const emittedAt = '2025-04-01T02:30:00.000Z';
  const fiscal = { tipo: 'factura', serie: 'F001', numero: '1', status: 'pending', emittedAt } as const;
  const sale = {
    date: '2025-01-10T15:00:00.000Z',
    total: 100,
    payments: [{ methodCode: 'credit', amount: 80, paymentIndex: 0 }],
  };
  const cuotasOf = (tipo: 'factura' | 'boleta') =>
    cuotasParaTicket({ ...sale, fiscal: { ...fiscal, tipo } }, (code) => code === 'credit', 15);
  expect(cuotasOf('factura')).toEqual([{ fecha: '2025-04-15', monto: 80 }]);
  expect(cuotasOf('boleta')).toEqual([]);
});
