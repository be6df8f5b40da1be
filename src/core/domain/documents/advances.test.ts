import { expect, it } from 'vitest';
import { advanceAmounts, deducirAnticipos, descripcionAnticipo, fechaDePagoHeredada } from './advances';

it('takes what was invoiced before off the final receipt', () => {
  const totals = { taxTotal: 18, total: 118 };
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

it.each([
  ['exempt goods', { taxTotal: 0, total: 100 }, [59], { subtotal: 41, igv: 0, aPagar: 41 }],
  // 100.00 of exempt goods and 11.80 of taxed ones.
  ['both kinds', { taxTotal: 1.8, total: 111.8 }, [100], { subtotal: 11.61, igv: 0.19, aPagar: 11.8 }],
  ['uneven cents', { taxTotal: 35.99, total: 235.95 }, [35.95], { subtotal: 169.49, igv: 30.51, aPagar: 200 }],
])('the documents of the advances and the final one add up to the sale and its IGV: %s', (_, totals, paid, last) => {
  const advances = paid.map((importe) => ({ importe }));
  expect(deducirAnticipos(totals, advances)).toMatchObject(last);
  const papers = advances.map(({ importe }) => advanceAmounts(totals, importe));
  const igv = papers.reduce((sum, paper) => sum + paper.igv, last.igv);
  expect(igv).toBeCloseTo(totals.taxTotal, 6);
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
