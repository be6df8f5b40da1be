import type { AllFields } from '../../types/all-fields';
import type { FulfillMode, SupplierReadModel, SupplierTerms } from '../../types/suppliers';
import type { ProcurementMode, TenantConfig } from '../../types/tenant-config';
import { EMAIL } from '../documents/customers';
import { DomainError } from '../domain-error';
import { optionalText, requiredText } from '../required-text';
import { roundMoney } from '../rounding';
import { normalizeCode } from '../stock/location-model';

type SupplierFields = SupplierTerms & { code: string; name: string };
type OwnFields = 'tenantId' | 'supplierId' | 'active' | 'createdAt' | 'updatedAt';

export const buildSupplierModel = (
  { tenantId, supplierId, ...fields }: SupplierFields & Pick<SupplierReadModel, 'tenantId' | 'supplierId'>,
  at: string,
): SupplierReadModel => ({
  tenantId,
  supplierId,
  ...cleanFields(fields),
  active: true,
  createdAt: at,
  updatedAt: at,
});

/** A field that isn't among the changes keeps its value; one given without value is removed. */
export function updateSupplierModel(
  supplier: SupplierReadModel,
  changes: Partial<SupplierFields>,
  at: string,
): SupplierReadModel {
  if (!supplier.active) throw new DomainError('No se edita un proveedor inactivo.');
  const { code = supplier.code, name = supplier.name } = changes;
  return { ...supplier, ...cleanFields({ ...supplier, ...changes, code, name }), updatedAt: at };
}

export function deactivateSupplierModel(supplier: SupplierReadModel, at: string): SupplierReadModel {
  if (!supplier.active) throw new DomainError('Ese proveedor ya está inactivo.');
  return { ...supplier, active: false, updatedAt: at };
}

export function reactivateSupplierModel(supplier: SupplierReadModel, at: string): SupplierReadModel {
  if (supplier.active) throw new DomainError('Ese proveedor ya está activo.');
  return { ...supplier, active: true, updatedAt: at };
}

/** Whether goods of this supplier need a purchase order; without a rule of its own, the company's holds. */
export const procurementModeFor = (
  supplier: Pick<SupplierReadModel, 'procurementMode'> | undefined,
  config: Pick<TenantConfig, 'procurementMode'> | null,
): ProcurementMode | undefined => supplier?.procurementMode ?? config?.procurementMode;

/** Refuses to buy with an order where none is allowed, and without one where it is required. */
export function assertProcurement(
  supplier: Pick<SupplierReadModel, 'procurementMode'> | undefined,
  config: Pick<TenantConfig, 'procurementMode'> | null,
  withOrder: boolean,
) {
  const mode = procurementModeFor(supplier, config);
  if (mode === 'direct_purchase_only' && withOrder) {
    throw new DomainError('A este proveedor se le compra directo, sin orden de compra.');
  }
  if (mode === 'purchase_order_required' && !withOrder) {
    throw new DomainError('A este proveedor hay que pedirle con orden de compra.');
  }
}

/** What users entered, as it is stored. */
function cleanFields(fields: SupplierFields): AllFields<Omit<SupplierReadModel, OwnFields>> {
  return {
    code: normalizeCode(requiredText(fields.code, 'Supplier code')),
    name: requiredText(fields.name, 'Supplier name'),
    email: emailAddress(fields.email),
    leadTimeDays: wholeDays(fields.leadTimeDays, 'lead time'),
    orderFrequencyDays: wholeDays(fields.orderFrequencyDays, 'order frequency'),
    fulfillmentMode: fulfillment(fields.fulfillmentMode),
    deliveryWeekday: weekday(fields.deliveryWeekday),
    minimumOrderAmount: minimumOrder(fields.minimumOrderAmount),
    taxId: optionalText(fields.taxId),
    phone: optionalText(fields.phone),
    contactName: optionalText(fields.contactName),
    procurementMode: fields.procurementMode ?? undefined,
  };
}

function emailAddress(text: string | null | undefined) {
  const email = optionalText(text);
  if (email && !EMAIL.test(email)) throw new DomainError('El correo del proveedor no tiene un formato válido.');
  return email;
}

const isWholeWithin = (value: number, last: number) => Number.isInteger(value) && value >= 0 && value <= last;

function wholeDays(days: number | null | undefined, term: string) {
  if (days == null) return undefined;
  if (!isWholeWithin(days, 365)) {
    throw new DomainError(`Supplier ${term} tiene que ser un número entero de días, entre 0 y 365.`);
  }
  return days;
}

function fulfillment(mode: FulfillMode | null | undefined) {
  if (mode && mode !== 'delivery' && mode !== 'pickup') {
    throw new DomainError('El proveedor entrega o se le retira: no hay otra opción.');
  }
  return mode || undefined;
}

function weekday(day: number | null | undefined) {
  if (day == null) return undefined;
  if (!isWholeWithin(day, 6)) throw new DomainError('El día de entrega va de 0 (domingo) a 6 (sábado).');
  return day;
}

function minimumOrder(amount: number | null | undefined) {
  if (amount == null) return undefined;
  if (!Number.isFinite(amount) || amount < 0) throw new DomainError('El pedido mínimo no puede ser negativo.');
  return roundMoney(amount) || undefined;
}
