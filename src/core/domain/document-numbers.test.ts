import { describe, expect, it } from 'vitest';
import type { EmissionPoint } from '../types/tenant-config';
import {
  assertEmissionPointsValid,
  buildFiscalSeries,
  fiscalParaElRecibo,
  formatDocumentNumber,
  formatFiscalNumber,
  resolveFiscalSeries,
  resolveTerminalSeries,
  seriesFromDocumentNumber,
} from './document-numbers';

const point = (series: number, more: Partial<EmissionPoint> = {}): EmissionPoint => ({
  series,
  label: `Caja ${series}`,
  ...more,
});

describe('internal numbers', () => {
  it.each([
    [undefined, 1, 'PV-00-000001'],
    ['7', 12, 'PV-07-000012'],
    ['7.9', 12, 'PV-07-000012'],
    [-3, 12, 'PV-00-000012'],
    ['caja', 12, 'PV-00-000012'],
    [3, 1234567, 'PV-03-1234567'],
  ])('series %s, counter %d: %s', (series, counter, number) => {
    expect(formatDocumentNumber('sale_order', series, counter)).toBe(number);
  });

  it('tell their series', () => {
    expect(seriesFromDocumentNumber('V-03-000012')).toBe('03');
    expect(seriesFromDocumentNumber('000012')).toBe('00');
  });
});

describe('emission points', () => {
  it('store typed fiscal series in capitals and without blanks', () => {
    expect(buildFiscalSeries('b001 ', ' ', undefined, 'FC01')).toEqual({ boleta: 'B001', ncFactura: 'FC01' });
    expect(buildFiscalSeries('', ' ')).toBeUndefined();
  });

  it('give each terminal its own numbers', () => {
    const points = [point(1, { terminalId: 'a', fiscalSeries: { boleta: ' b001' } }), point(2, { terminalId: 'b' })];
    expect(resolveTerminalSeries(points, 'b')).toBe('02');
    expect(resolveTerminalSeries(points, 'c')).toBe('00');
    expect(resolveFiscalSeries(points, 'a', 'boleta')).toBe('B001');
    expect(resolveFiscalSeries(points, 'b', 'boleta')).toBeUndefined();
  });

  it.each<[string, EmissionPoint[], string]>([
    ['a series out of range', [point(100)], 'La serie debe ser un número entre 1 y 99 (recibido: 100).'],
    ['a series twice', [point(1), point(1)], 'La serie 01 está declarada dos veces.'],
    ['no name', [point(1, { label: ' ' })], 'La serie 01 necesita un nombre.'],
    [
      'a terminal twice',
      [point(1, { terminalId: 'a' }), point(2, { terminalId: 'a' })],
      'Una terminal no puede emitir con dos series a la vez.',
    ],
    [
      'a short boleta series',
      [point(1, { fiscalSeries: { boleta: 'B01' } })],
      '«B01» no es una serie de boleta válida: debe ser B seguida de tres caracteres (por ejemplo, B001).',
    ],
    [
      "a boleta's letter on a factura's credit note",
      [point(1, { fiscalSeries: { ncFactura: 'BC01' } })],
      '«BC01» no es una serie de nota de crédito de factura válida: debe ser F seguida de tres caracteres (por ejemplo, FC01).',
    ],
    [
      'one boleta series at two tills',
      [point(1, { fiscalSeries: { boleta: 'B001' } }), point(2, { fiscalSeries: { boleta: 'b001' } })],
      'La serie fiscal B001 está en dos cajas a la vez: cada una necesita la suya.',
    ],
  ])('refuse %s', (_case, points, message) => {
    expect(() => assertEmissionPointsValid(points)).toThrow(message);
  });

  it('may use one series for boletas and for their credit notes', () => {
    const points = [point(1, { fiscalSeries: { boleta: 'B001' } }), point(2, { fiscalSeries: { ncBoleta: 'B001' } })];
    expect(() => assertEmissionPointsValid(points)).not.toThrow();
  });
});

it('a receipt leads the customer to the document’s page and keeps the time of issue', () => {
  const emittedAt = '2026-03-01T15:00:00.000Z';
  const fiscal = { tipo: 'boleta', serie: 'B001', numero: '123', status: 'accepted', emittedAt } as const;
  expect(formatFiscalNumber(fiscal)).toBe('B001-00000123');
  expect(fiscalParaElRecibo({ ...fiscal, pdfUrl: 'https://x.pe/api/publico/ab12/pdf' })).toMatchObject({
    publicUrl: 'https://x.pe/c/ab12',
    emittedAt,
  });
  expect(fiscalParaElRecibo({ ...fiscal, pdfUrl: 'https://x.pe/otro.pdf' })?.publicUrl).toBe('https://x.pe/otro.pdf');
  expect(fiscalParaElRecibo(undefined)).toBeUndefined();
});
