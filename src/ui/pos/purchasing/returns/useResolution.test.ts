import { expect, it } from 'vitest';
import { effectScope } from 'vue';
import type { SupplierReturnItem, SupplierReturnView } from '../../../../core/types/supplier-returns';
import { openTestWindow } from '../../../stores/testing';
import { useResolution } from './useResolution';

const SENT = {
  supplierReturnId: 'r1',
  items: [{ name: 'Teléfono', serialNumbers: ['A1', 'A2'] }, { name: 'Cable' }] as SupplierReturnItem[],
} as SupplierReturnView;

let sent: unknown;
let refusal = '';
await openTestWindow({
  resolveSupplierReturn(request) {
    if (refusal) throw new Error(refusal);
    sent = request;
    return SENT;
  },
});

function open() {
  const resolution = effectScope().run(() => useResolution(SENT, 118));
  if (!resolution) throw new Error('No dialog.');
  return resolution;
}

it.each<[string, Partial<ReturnType<typeof open>['form']>, object]>([
  ['repaired', {}, {}],
  ['credit_note', {}, { creditAmount: 118 }],
  ['credit_note', { creditAmount: '', creditNoteNumber: ' FC01-9 ' }, { creditAmount: 0, creditNoteNumber: 'FC01-9' }],
  ['rejected', { volvio: 'no', creditNoteNumber: 'FC01-9' }, { goodsReturned: false }],
  ['none', { nota: ' Cerró ' }, { note: 'Cerró' }],
])('for the outcome "%s" with %o, sends only the fields of that outcome', async (kind, typed, expected) => {
  const { form, register } = open();
  Object.assign(form, typed, { kind });
  expect(await register()).toBe(true);
  expect(sent).toEqual({ supplierReturnId: 'r1', kind, ...expected });
});

it.each(['B1, B2', 'B1;B2', ' B1  B2 '])('reads the serials in "%s"', async (texto) => {
  const { form, register } = open();
  form.kind = 'replacement';
  const [phone] = form.seriales;
  if (phone) phone.texto = texto;
  await register();
  expect(sent).toMatchObject({ replacementSerials: [{ lineIndex: 0, serialNumbers: ['B1', 'B2'] }] });
});

it('keeps what was typed when the core refuses', async () => {
  refusal = 'Esta devolución ya está resuelta.';
  const { form, register, error } = open();
  form.nota = 'Cerró';
  expect(await register()).toBe(false);
  expect(error.value).toBe(refusal);
  expect(form.nota).toBe('Cerró');
});
