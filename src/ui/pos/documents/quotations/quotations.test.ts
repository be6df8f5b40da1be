import { expect, test } from 'vitest';
import { addDays } from '../../../../core/domain/calendar';
import type { QuotationListRow, QuotationStatus } from '../../../../core/types/quotations';
import { diaISO } from '../../../composables/moments';
import { openTestWindow } from '../../../stores/testing';
import { filterQuotations, noMatchText, quotationRow } from './quotation-rows';
import { masAccionesDeCotizacion, type QuotationView } from './quotation-states';

await openTestWindow({});

test.each<[QuotationView, string[]]>([
  ['draft', ['Copiar enlace', 'Editar', 'Descargar PDF', 'Cancelar cotización']],
  ['sent', ['Copiar enlace', 'Marcar como aceptada', 'Corregir', 'Descargar PDF', 'Cancelar cotización']],
  ['expired', ['Copiar enlace', 'Marcar como aceptada', 'Descargar PDF', 'Cancelar cotización']],
  ['accepted', ['Copiar enlace', 'Descargar PDF']],
  ['converted', ['Copiar enlace', 'Descargar PDF']],
  ['cancelled', ['Descargar PDF']],
])('the menu of a quotation that is %s', (view, labels) => {
  expect(masAccionesDeCotizacion(view, false, { enlace: true }).map(({ label }) => label)).toEqual(labels);
});

test('the list finds customers without their accents and tells expired quotations from sent ones', () => {
  const today = diaISO(new Date().toISOString());
  const quotation = (number: string, status: QuotationStatus, expiresOn: string) => ({
    ...({ quotationId: number, number, status, expiresOn } as QuotationListRow),
    customerSnapshot: { name: 'José Pérez', docNumber: '45678912' },
  });
  const rows = [
    quotation('COT-1', 'sent', today),
    quotation('COT-2', 'sent', addDays(today, -1)),
    quotation('COT-3', 'accepted', addDays(today, -1)),
  ].map(quotationRow);
  const find = (...filter: [Parameters<typeof filterQuotations>[1], string]) =>
    filterQuotations(rows, ...filter).map((row) => row.quotation.number);
  expect(find('sent', ' PEREZ ')).toEqual(['COT-1']);
  expect(find('expired', '')).toEqual(['COT-2']);
  expect(find('all', '4567')).toHaveLength(3);
  expect(noMatchText('expired', '')).toBe('Ninguna cotización coincide en «Vencida».');
  expect(noMatchText('all', ' x ')).toBe('Ninguna cotización coincide con «x».');
});
