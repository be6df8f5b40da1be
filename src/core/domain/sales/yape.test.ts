/*
 * Runs the Yape functions on literal data: setting a site's number, stamping payments, matching
 * notices to a charge and reading notification text. Times are passed in as ISO strings, so no
 * result depends on the clock. The tests of the site's number share `first`, built once while the
 * suite is collected, so they rely on fijarNumeroYape returning new objects instead of changing
 * its input.
 */
import { describe, expect, it } from 'vitest';
import type { YapeHistory } from '../../types/sites';
import {
  avisosQueCalzan,
  cuentaYapeVigente,
  esMetodoYape,
  fijarNumeroYape,
  formatoNumeroYape,
  leerAvisoYape,
  sellarPagoYape,
} from './yape';

const T1 = '2026-03-01T10:00:00.000Z';
const T2 = '2026-03-02T10:00:00.000Z';

describe("a site's Yape number", () => {
  const first = fijarNumeroYape(undefined, { numero: '+51 987 654 321', titular: ' Rosa ' }, T1);

  it('keeps its history', () => {
    expect(first).toEqual({ cuentas: [{ numero: '987654321', titular: 'Rosa', desde: T1 }] });
    // The same number with another holder counts as a correction: the name changes, `desde` stays
    // T1 and no closed account is added.
    expect(fijarNumeroYape(first, { numero: '987654321', titular: 'Luis' }, T2)?.cuentas).toEqual([
      { numero: '987654321', titular: 'Luis', desde: T1 },
    ]);
    // A different number closes the current account and opens the next at the same instant, T2,
    // which leaves no gap between them.
    const second = fijarNumeroYape(first, { numero: '912345678', titular: 'Luis' }, T2);
    expect(second?.cuentas).toEqual([
      { numero: '987654321', titular: 'Rosa', desde: T1, hasta: T2 },
      { numero: '912345678', titular: 'Luis', desde: T2 },
    ]);
    // Null closes the open account but keeps the history, so no account without `hasta` is left to
    // find.
    expect(cuentaYapeVigente(fijarNumeroYape(second, null, T2))).toBeUndefined();
    expect(fijarNumeroYape(undefined, null, T1)).toBeUndefined();
  });

  // The prefix 51 is cut only from eleven digits. 5187654321 has ten, so it stays whole and fails
  // the check for a leading 9.
  it.each([
    ['5187654321', 'Rosa', 'El número Yape tiene 9 dígitos y empieza con 9.'],
    ['987654321', ' ', 'Falta el titular'],
  ])('refuses %s of "%s" and stays as it was', (numero, titular, message) => {
    // The copy is taken before the call because toEqual against `first` itself could not reveal a
    // change made in place.
    const before = structuredClone(first) as YapeHistory;
    expect(() => fijarNumeroYape(first, { numero, titular }, T2)).toThrow(message);
    expect(first).toEqual(before);
  });

  it('is shown in three blocks', () => {
    expect(formatoNumeroYape('987654321')).toBe('987 654 321');
  });
});

describe('a Yape payment', () => {
  const account = { numero: '987654321', titular: 'Rosa', desde: T1 };
  const yape = new Set(['wallet_yape']);
  // A default parameter also replaces an explicit undefined, so this helper cannot express "no
  // account"; that case calls sellarPagoYape directly.
  const stamp = (payment: Parameters<typeof sellarPagoYape>[0], current: typeof account | undefined = account) =>
    sellarPagoYape(payment, current, yape, 'ana', T2);

  it('gets a stamp on each Yape part once somebody has seen the money arrive', () => {
    // With splits, the parts are stamped and the outer payment is not. The zero part needs no
    // confirmation, because only amounts above 0 are checked.
    const split = stamp({
      methodCode: 'mixed',
      amount: 50,
      splits: [
        { methodCode: 'cash', amount: 20 },
        { methodCode: 'wallet_yape', amount: 30, yapeVerificado: true, yapeAviso: { avisoId: 'a1', pagador: 'Luis' } },
        { methodCode: 'wallet_yape', amount: 0 },
      ],
    });
    expect(split).toEqual({
      methodCode: 'mixed',
      amount: 50,
      splits: [
        { methodCode: 'cash', amount: 20 },
        {
          methodCode: 'wallet_yape',
          amount: 30,
          yape: {
            numero: '987654321',
            titular: 'Rosa',
            verificadoPor: 'ana',
            verificadoAt: T2,
            via: 'aviso',
            avisoId: 'a1',
            pagador: 'Luis',
          },
        },
        { methodCode: 'wallet_yape', amount: 0 },
      ],
    });
    // Without an `avisoId` the confirmation counts as made by hand.
    expect(stamp({ methodCode: 'wallet_yape', amount: 30, yapeVerificado: true }).yape?.via).toBe('manual');
    expect(() => stamp({ methodCode: 'wallet_yape', amount: 30 })).toThrow(
      'Confirma el yapeo recibido antes de cobrar.',
    );
  });

  it('takes nothing from the window but the payment, with or without an account', () => {
    const forged = {
      methodCode: 'wallet_yape',
      amount: 30,
      yapeVerificado: true,
      yape: { via: 'aviso' },
      sessionId: 'x',
    };
    // The result is built from named fields, so the ready-made `yape` and the `sessionId` drop
    // out.
    expect(sellarPagoYape(forged, undefined, yape, 'ana', T2)).toEqual({ methodCode: 'wallet_yape', amount: 30 });
  });

  it('is known by the code or the label of its method', () => {
    expect([
      esMetodoYape({ code: 'wallet_yape', label: 'Billetera' }),
      esMetodoYape({ code: 'w1', label: 'YAPE tienda' }),
      esMetodoYape({ code: 'cash', label: 'Efectivo' }),
    ]).toEqual([true, true, false]);
  });
});

it('matches a charge with the notices of the last five minutes', () => {
  const notice = (avisoId: string, monto: number, publicadoAt: string) => ({
    avisoId,
    monto,
    nombre: 'Luis',
    publicadoAt,
  });
  // With T2 as now, the window opens at 09:55:00: `old` misses it by one second and `other`
  // differs by one cent.
  const notices = [
    notice('old', 25.5, '2026-03-02T09:54:59.000Z'),
    notice('earlier', 25.5, '2026-03-02T09:56:00.000Z'),
    notice('other', 25.51, '2026-03-02T09:59:00.000Z'),
    notice('latest', 25.5, '2026-03-02T09:58:00.000Z'),
  ];
  expect(avisosQueCalzan(notices, 25.5, T2).map(({ avisoId }) => avisoId)).toEqual(['latest', 'earlier']);
});

// A comma may only group thousands, so "12,50" does not match at all. Zero does match the pattern,
// but is dropped because the amount must be above 0.
it.each([
  ['Yape! Rosa Quispe te envió un pago por S/ 1,250.50', { nombre: 'Rosa Quispe', monto: 1250.5 }],
  ['Luis te envio un pago por S/12. El código es 123', { nombre: 'Luis', monto: 12 }],
  ['Luis te envió un pago por S/ 0', undefined],
  ['Luis te envió un pago por 12', undefined],
  ['Luis te envió un pago por S/ 12,50', undefined],
])('reads the notification "%s"', (text, payment) => {
  expect(leerAvisoYape(text)).toEqual(payment);
});
