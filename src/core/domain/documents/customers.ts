import type { CustomerChanges, CustomerFields, CustomerReadModel, DeliveryLocation } from '../../types/customers';
import { DomainError } from '../domain-error';
import { optionalText, requiredText } from '../required-text';
import { roundMoney } from '../rounding';
import { normalizeCode } from '../stock/location-model';

export const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;

export function buildCustomerModel(
  fields: CustomerFields & Pick<CustomerReadModel, 'tenantId' | 'customerId'>,
  nowISO: string,
): CustomerReadModel {
  const { tenantId, customerId } = fields;
  return {
    tenantId,
    customerId,
    ...cleanFields(fields),
    code: customerCode(fields.code),
    name: customerName(fields.name),
    active: true,
    createdAt: nowISO,
    updatedAt: nowISO,
  };
}

export const updateCustomerModel = (
  customer: CustomerReadModel,
  { nowISO, ...changes }: CustomerChanges & { nowISO: string },
): CustomerReadModel => ({ ...customer, ...cleanFields(changes), updatedAt: nowISO });

export function deactivateCustomerModel(customer: CustomerReadModel, nowISO: string): CustomerReadModel {
  if (!customer.active) throw new DomainError('Ese cliente ya está inactivo.');
  return { ...customer, active: false, updatedAt: nowISO };
}

const customerCode = (code: string | null) => normalizeCode(requiredText(code, 'el código del cliente'));
const customerName = (name: string | null) => requiredText(name, 'el nombre del cliente');

/** The given fields as they are stored; one that is given empty comes out without value, which removes it. */
function cleanFields(given: CustomerChanges): Partial<CustomerReadModel> {
  const { code, name, docNumber, email, phone, address, addressUbigeo, deliveryAddresses, creditLimit, priceListId } =
    given;
  return {
    ...(code !== undefined && { code: customerCode(code) }),
    ...(name !== undefined && { name: customerName(name) }),
    ...(docNumber !== undefined && { docNumber: optionalText(docNumber) }),
    ...(email !== undefined && { email: emailAddress(email) }),
    ...(phone !== undefined && { phone: optionalText(phone) }),
    ...(address !== undefined && { address: optionalText(address) }),
    ...(addressUbigeo !== undefined && { addressUbigeo: districtCode(addressUbigeo) }),
    ...(deliveryAddresses !== undefined && { deliveryAddresses: normalizeDeliveryAddresses(deliveryAddresses) }),
    ...(creditLimit !== undefined && { creditLimit: limitAboveZero(creditLimit) }),
    ...(priceListId !== undefined && { priceListId: optionalText(priceListId) }),
  };
}

function emailAddress(text: string | null) {
  const email = optionalText(text);
  if (email && !EMAIL.test(email)) throw new DomainError('El correo del cliente no tiene un formato válido.');
  return email;
}

function districtCode(text: string | null) {
  const code = optionalText(text);
  return code && /^\d{6}$/.test(code) ? code : undefined;
}

const limitAboveZero = (limit: number | null) =>
  Number.isFinite(limit) && Number(limit) > 0 ? roundMoney(Number(limit)) : undefined;

/** Each place once, the first wording winning; the district's names stay only with its code. */
export function normalizeDeliveryAddresses(
  places: readonly DeliveryLocation[] | null | undefined,
): DeliveryLocation[] | undefined {
  const kept = new Map<string, DeliveryLocation>();
  for (const { address: typed, ubigeo, department, province, district } of places ?? []) {
    const address = optionalText(typed);
    if (!address) continue;
    const key = `${address.toUpperCase()}|${ubigeo ?? ''}`;
    if (!kept.has(key)) kept.set(key, { address, ...(ubigeo && { ubigeo, department, province, district }) });
  }
  return kept.size > 0 ? [...kept.values()] : undefined;
}
