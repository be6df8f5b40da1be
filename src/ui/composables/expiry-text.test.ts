import { afterEach, beforeEach, expect, it, test, vi } from 'vitest';
import { cuantoFaltaParaVencer, formatFechaVencimiento, urgenciaDeVencimiento } from './expiry-text';

// Eight in the evening of 3 March in Lima.
beforeEach(() => {
  vi.useFakeTimers({ now: Date.parse('2026-03-04T01:00:00.000Z') });
});
afterEach(() => {
  vi.useRealTimers();
});

test.each([
  ['2026-02-22', 'venció hace 10 días', 'vencido'],
  ['2026-03-03', 'venció ayer', 'vencido'],
  ['2026-03-04T23:30:00-05:00', 'vence hoy', 'pronto'],
  ['2026-03-05', 'vence mañana', 'pronto'],
  ['2026-03-11', 'en 7 días', 'pronto'],
  ['2026-03-12', 'en 8 días', 'ok'],
  ['Lote 5', '', 'ok'],
  ['2026-13-45', '', 'ok'],
  [undefined, '', 'ok'],
])('goods that expire on %s: %s', (value, text, urgency) => {
  expect([cuantoFaltaParaVencer(value), urgenciaDeVencimiento(value)]).toEqual([text, urgency]);
});

it('writes the expiry date without converting it to another time zone, and any other text as it is', () => {
  expect(cuantoFaltaParaVencer('2026-03-11', { conVerbo: true })).toBe('vence en 7 días');
  expect(['2026-06-30T23:30:00-05:00', 'sin fecha', ''].map(formatFechaVencimiento)).toEqual([
    ...['30/06/2026', 'sin fecha', '—'],
  ]);
});
