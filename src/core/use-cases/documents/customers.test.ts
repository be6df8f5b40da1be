import { describe, expect, it } from 'vitest';
import { createTestShop } from '../../testing/shop';
import { createCustomer, deactivateCustomer, findCustomerByCode, listCustomers, updateCustomer } from './customers';

const withRosa = async () => {
  const shop = await createTestShop();
  const rosa = await createCustomer(shop, { ...shop.as('cashier'), code: 'rosa', name: 'Rosa', phone: '999' });
  return { shop, rosa };
};

describe('customers', () => {
  it('have a code of their own', async () => {
    const { shop, rosa } = await withRosa();
    const cashier = shop.as('cashier');
    await expect(createCustomer(shop, { ...cashier, code: ' Rosa ', name: 'Otra' })).rejects.toThrow(
      'Ya existe un cliente con el código "ROSA".',
    );
    const luis = await createCustomer(shop, { ...cashier, code: 'luis', name: 'Luis' });
    await expect(updateCustomer(shop, { ...cashier, customerId: luis.customerId, code: 'rosa' })).rejects.toThrow(
      'Ya existe un cliente',
    );
    await updateCustomer(shop, { ...cashier, customerId: rosa.customerId, code: 'rosa' });
    expect(await findCustomerByCode(shop, shop.tenantId, ' rosa ')).toMatchObject({ customerId: rosa.customerId });
  });

  it('keep the fields that an update leaves out, and the other tills hear of all fields', async () => {
    const { shop, rosa } = await withRosa();
    const deliveryAddresses = [{ address: 'Av. Grau 1' }];
    await updateCustomer(shop, { ...shop.as('cashier'), customerId: rosa.customerId, deliveryAddresses });
    expect(await shop.readModelStore.getCustomerById(rosa.customerId)).toEqual({
      ...rosa,
      deliveryAddresses,
      updatedAt: expect.any(String),
    });
    const events = await shop.eventStore.listByAggregate(rosa.customerId);
    expect(events.map(({ type }) => type)).toEqual(['CustomerCreated', 'CustomerUpdated']);
    expect(events[1]?.payload).toMatchObject({ code: 'ROSA', phone: '999', address: null, deliveryAddresses });
  });

  it('leave the lists when deactivated by a supervisor', async () => {
    const { shop, rosa } = await withRosa();
    const command = { customerId: rosa.customerId };
    await expect(deactivateCustomer(shop, { ...shop.as('cashier'), ...command })).rejects.toMatchObject({
      code: 'insufficient_permissions',
    });
    await deactivateCustomer(shop, { ...shop.as('supervisor'), ...command });
    expect(await listCustomers(shop, shop.tenantId)).toEqual([]);
    expect(await listCustomers(shop, shop.tenantId, true)).toHaveLength(1);
    await expect(deactivateCustomer(shop, { ...shop.as('supervisor'), ...command })).rejects.toThrow(
      'ya está inactivo',
    );
  });

  it('belong to one business', async () => {
    const { shop, rosa } = await withRosa();
    const stranger = { ...shop.as('admin', { tenantId: 'other' }), customerId: rosa.customerId };
    await expect(updateCustomer(shop, { ...stranger, name: 'X' })).rejects.toThrow('No se encontró el cliente.');
  });
});
