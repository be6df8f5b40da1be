import { expect, it } from 'vitest';
import { invoiceDataOf } from './buyer';
import { newSaleDraft } from './sale-draft';

it('asks about a factura only for a buyer with a RUC, and gives a district only with its own address', () => {
  const company = {
    name: 'Transportes Lima',
    docNumber: '20-55447881-2',
    address: 'AV. LIMA 123',
    addressUbigeo: '150122',
  };
  const draft = newSaleDraft();
  expect(invoiceDataOf(draft)).toBeUndefined();
  draft.occasional = { ...company, docNumber: '44875612' };
  expect(invoiceDataOf(draft)).toBeUndefined();

  draft.occasional = company;
  expect(invoiceDataOf(draft)).toEqual({
    address: 'AV. LIMA 123',
    addressUbigeo: '150122',
    deliveryAddresses: [],
    guardable: false,
  });
  Object.assign(draft, { sale: { customerSnapshot: { ...company, address: 'JR. UNIÓN 5' } } });
  expect(invoiceDataOf(draft)).toMatchObject({ address: 'JR. UNIÓN 5', addressUbigeo: undefined });
});
