import { describe, expect, it } from 'vitest';
import type { CustomerFields } from '../../types/customers';
import {
  buildCustomerModel,
  deactivateCustomerModel,
  normalizeDeliveryAddresses,
  updateCustomerModel,
} from './customers';

const build = (fields: Partial<CustomerFields> = {}) =>
  buildCustomerModel({ tenantId: 't', customerId: 'c', code: ' rosa ', name: ' Rosa ', ...fields }, '2026');

describe('a customer', () => {
  it('is stored with its fields cleaned, and without those that are empty or invalid', () => {
    expect(build({ docNumber: ' ', creditLimit: 99.999, addressUbigeo: '15012', email: 'rosa@tienda.pe' })).toEqual({
      tenantId: 't',
      customerId: 'c',
      code: 'ROSA',
      name: 'Rosa',
      creditLimit: 100,
      email: 'rosa@tienda.pe',
      active: true,
      createdAt: '2026',
      updatedAt: '2026',
    });
  });

  it.each([
    [{ code: ' ' }, 'Falta el código del cliente.'],
    [{ name: '' }, 'Falta el nombre del cliente.'],
    [{ email: 'rosa@tienda' }, 'El correo del cliente no tiene un formato válido.'],
    [{ email: 'ro sa@tienda.pe' }, 'El correo del cliente no tiene un formato válido.'],
  ])('is refused with %j', (fields, message) => {
    expect(() => build(fields)).toThrow(message);
  });

  it('changes only the given fields; an empty value removes the stored one', () => {
    const known = build({ docNumber: '40112233', phone: '999', creditLimit: 100 });
    expect(updateCustomerModel(known, { docNumber: '', creditLimit: 0, priceListId: null, nowISO: '2027' })).toEqual({
      ...build({ phone: '999' }),
      updatedAt: '2027',
    });
  });

  it('can be deactivated only once', () => {
    const gone = deactivateCustomerModel(build(), '2027');
    expect(gone.active).toBe(false);
    expect(() => deactivateCustomerModel(gone, '2027')).toThrow('Ese cliente ya está inactivo.');
  });
});

it('keeps each place of delivery once', () => {
  const places = [
    { address: 'Av. Grau 1 ', ubigeo: '150101', district: 'LIMA' },
    { address: 'av. grau 1', ubigeo: '150101' },
    { address: 'Av. Grau 1', ubigeo: '150122' },
    { address: 'Av. Grau 1', district: 'LIMA' },
    { address: ' ' },
  ];
  expect(normalizeDeliveryAddresses(places)).toEqual([
    { address: 'Av. Grau 1', ubigeo: '150101', district: 'LIMA' },
    { address: 'Av. Grau 1', ubigeo: '150122' },
    { address: 'Av. Grau 1' },
  ]);
  expect(normalizeDeliveryAddresses([{ address: '' }])).toBeUndefined();
});
