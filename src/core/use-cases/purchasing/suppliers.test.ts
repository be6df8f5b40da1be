import { expect, it, test } from 'vitest';
import { createTestShop } from '../../testing/shop';
import type { CreateSupplier, SupplierTerms } from '../../types/suppliers';
import { createSupplier, deactivateSupplier, listSuppliers, reactivateSupplier, updateSupplier } from './suppliers';

it('gives each supplier a code that is still free', async () => {
  const shop = await createTestShop();
  let id = 0;
  const ids = ['abc-def-111111', 'ABC-DEF-222222'];
  shop.idGenerator = { nextId: () => ids[id++] ?? `event-${id}` };
  const who = shop.as('supervisor');
  const first = await createSupplier(shop, { ...who, name: ' Lima ' });
  expect(first).toMatchObject({ code: 'PROV-ABCDEF', name: 'Lima', active: true });
  id = 1;
  expect((await createSupplier(shop, { ...who, name: 'Callao', code: ' ' })).code).toBe('PROV-ABCDEF22');
});

it('refuses a code that is taken, and removes fields that are emptied', async () => {
  const shop = await createTestShop();
  const who = shop.as('supervisor');
  const terms: SupplierTerms = {
    email: 'a@b.pe',
    leadTimeDays: 0,
    minimumOrderAmount: 12.345,
    procurementMode: 'direct_purchase_only',
  };
  const { supplierId } = await createSupplier(shop, { ...who, ...terms, code: ' prov-9 ', name: 'Lima' });
  await expect(createSupplier(shop, { ...who, code: 'prov-9', name: 'Otro' })).rejects.toThrow(
    'Ya existe un proveedor con el código "prov-9".',
  );
  const kept = await updateSupplier(shop, { ...who, supplierId, code: 'prov-9', phone: '999' });
  expect(kept).toMatchObject({ code: 'PROV-9', leadTimeDays: 0, minimumOrderAmount: 12.35, phone: '999' });
  const emptied = { email: '', leadTimeDays: null, minimumOrderAmount: 0, procurementMode: null };
  await updateSupplier(shop, { ...who, supplierId, ...emptied });
  const stored = await shop.readModelStore.getSupplierById(supplierId);
  expect(Object.keys(emptied).filter((field) => stored && field in stored)).toEqual([]);
  await expect(updateSupplier(shop, { ...who, supplierId, name: ' ' })).rejects.toThrow('Falta Supplier name.');
});

test.each<[Partial<CreateSupplier>, string]>([
  [{ email: 'a@b' }, 'El correo del proveedor no tiene un formato válido.'],
  [{ leadTimeDays: 2.5 }, 'Supplier lead time tiene que ser un número entero de días, entre 0 y 365.'],
  [{ orderFrequencyDays: 366 }, 'Supplier order frequency tiene que ser'],
  [{ deliveryWeekday: 7 }, 'El día de entrega va de 0 (domingo) a 6 (sábado).'],
  [{ minimumOrderAmount: -1 }, 'El pedido mínimo no puede ser negativo.'],
])('refuses %j', async (terms, message) => {
  const shop = await createTestShop();
  await expect(createSupplier(shop, { ...shop.as('supervisor'), name: 'Lima', ...terms })).rejects.toThrow(message);
  expect(await listSuppliers(shop, 'shop', true)).toEqual([]);
});

it('leaves the lists while inactive', async () => {
  const shop = await createTestShop();
  const who = shop.as('supervisor');
  const { supplierId } = await createSupplier(shop, { ...who, name: 'Lima' });
  await deactivateSupplier(shop, { ...who, supplierId });
  expect(await listSuppliers(shop, 'shop')).toEqual([]);
  await expect(updateSupplier(shop, { ...who, supplierId, name: 'X' })).rejects.toThrow('No se edita un proveedor');
  await reactivateSupplier(shop, { ...who, supplierId });
  expect(await listSuppliers(shop, 'shop')).toHaveLength(1);
  await expect(createSupplier(shop, { ...shop.as('cashier'), name: 'X' })).rejects.toThrow('un supervisor');
});
