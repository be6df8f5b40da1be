import { expect, it } from 'vitest';
import { deducirAnticipos, descripcionAnticipo } from './advances';

it('takes what was invoiced before off the final receipt', () => {
  const totals = { subtotal: 100, taxTotal: 18, total: 118 };
  expect(deducirAnticipos(totals, [{ importe: 50 }, { importe: 9 }])).toEqual({
    importeAnticipos: 59,
    valorAnticipos: 50,
    subtotal: 50,
    igv: 9,
    aPagar: 59,
  });
  expect(deducirAnticipos(totals, [])).toBeNull();
  expect(descripcionAnticipo('B001-00000007')).toBe('Anticipo B001-00000007****Pago Anticipado***');
});
