import { expect, it } from 'vitest';
import { deducirAnticipos, descripcionAnticipo, fechaDePagoHeredada } from './advances';

it('takes what was invoiced before off the final receipt', () => {
  const totals = { subtotal: 100, taxTotal: 18, total: 118 };
  expect(deducirAnticipos(totals, [{ importe: 50 }, { importe: 9 }])).toEqual({
    importeAnticipos: 59,
    valorAnticipos: 50,
    subtotal: 50,
    igv: 9,
    aPagar: 59,
  });
  const exempt = { subtotal: 100, taxTotal: 0, total: 100 };
  expect(deducirAnticipos(exempt, [{ importe: 59 }])).toMatchObject({ subtotal: 41, igv: 0, aPagar: 41 });
  expect(deducirAnticipos(totals, [])).toBeNull();
  expect(descripcionAnticipo('B001-00000007')).toBe('Anticipo B001-00000007****Pago Anticipado***');
});

it('dates an old payment of a layaway by the advance that it was made with', () => {
  const advances = [
    { amount: 50.004, at: 'monday' },
    { amount: 49.99, at: 'tuesday' },
    { amount: 20, at: 'friday' },
  ];
  const payments = [{ amount: 50 }, { amount: 50 }, { amount: 20, at: 'saturday' }, { amount: 5 }];
  expect(fechaDePagoHeredada(payments, advances)).toEqual(['monday', undefined, 'saturday', undefined]);
  expect(fechaDePagoHeredada(payments.slice(0, 1))).toEqual([undefined]);
});
