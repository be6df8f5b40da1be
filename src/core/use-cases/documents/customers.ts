import { buildCustomerModel, deactivateCustomerModel, updateCustomerModel } from '../../domain/documents/customers';
import { DomainError } from '../../domain/domain-error';
import { editedFields, enteredFields } from '../../domain/events';
import { requireMinimumRole, requireSell } from '../../domain/roles';
import { normalizeCode } from '../../domain/stock/location-model';
import type { Actor } from '../../types/actor';
import type { CoreContext } from '../../types/context';
import type {
  CreateCustomerCommand,
  CustomerReadModel,
  DeactivateCustomerCommand,
  UpdateCustomerCommand,
} from '../../types/customers';
import { ownRecord, recordSaver, runCommand } from '../frame';

const saveCustomer = recordSaver('customer', 'customerId', (store, saved: CustomerReadModel) =>
  store.saveCustomer(saved),
);

export const listCustomers = (core: CoreContext, tenantId: string, includeInactive = false) =>
  core.readModelStore.listCustomers(tenantId, includeInactive);

export async function getCustomer(core: CoreContext, tenantId: string, customerId: string) {
  const found = await core.readModelStore.getCustomerById(customerId);
  return found?.tenantId === tenantId ? found : null;
}

export const findCustomerByCode = (core: CoreContext, tenantId: string, code: string) =>
  core.readModelStore.getCustomerByCode(tenantId, code);

export function createCustomer(core: CoreContext, command: CreateCustomerCommand) {
  return runCommand(core, 'customer.create', command, async () => {
    const { tenantId } = command.actor;
    requireSell(command.actor);
    await refuseTakenCode(core, tenantId, command.code);
    const identity = { tenantId, customerId: core.idGenerator.nextId() };
    const customer = buildCustomerModel({ ...command, ...identity }, core.clock.nowISO());
    return saveCustomer(core, command, 'CustomerCreated', customer, customer);
  });
}

/** Changes the fields that the command carries; the sale screen uses it to add a place of delivery. */
export function updateCustomer(core: CoreContext, command: UpdateCustomerCommand) {
  return runCommand(core, null, command, async () => {
    requireSell(command.actor);
    const customer = await findCustomer(core, command.actor, command.customerId);
    if (command.code) await refuseTakenCode(core, customer.tenantId, command.code, customer.customerId);
    const changed = updateCustomerModel(customer, { ...command, nowISO: core.clock.nowISO() });
    return saveCustomer(core, command, 'CustomerUpdated', changed, {
      ...enteredFields(changed),
      address: changed.address ?? null,
      addressUbigeo: changed.addressUbigeo ?? null,
      deliveryAddresses: changed.deliveryAddresses ?? [],
      changed: editedFields(customer, changed),
    });
  });
}

/** This can't be undone. The customer can't be chosen any more, but keeps their sales, debt and store credit. */
export function deactivateCustomer(core: CoreContext, command: DeactivateCustomerCommand) {
  return runCommand(core, null, command, async () => {
    requireMinimumRole(command.actor, 'supervisor');
    const customer = await findCustomer(core, command.actor, command.customerId);
    const changed = deactivateCustomerModel(customer, core.clock.nowISO());
    return saveCustomer(core, command, 'CustomerDeactivated', changed, { customerId: customer.customerId });
  });
}

const findCustomer = async (core: CoreContext, actor: Actor, customerId: string) =>
  ownRecord(await core.readModelStore.getCustomerById(customerId), actor, 'No se encontró el cliente.');

async function refuseTakenCode(core: CoreContext, tenantId: string, code: string, customerId?: string) {
  const holder = await core.readModelStore.getCustomerByCode(tenantId, code);
  if (holder && holder.customerId !== customerId) {
    throw new DomainError(`Ya existe un cliente con el código "${normalizeCode(code)}".`);
  }
}
