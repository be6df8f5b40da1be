import { expect, it } from 'vitest';
import { createTestShop } from '../../testing/shop';
import {
  buildStoreCreditMovement,
  generateVoucherCode,
  getStoreCreditBalance,
  listStoreCreditBalances,
} from './store-credit';

it('a voucher is spent by its code', async () => {
  const shop = await createTestShop();
  const code = generateVoucherCode(shop);
  expect(code).toMatch(/^V-[A-Z0-9]{8}$/);
  const move = async (type: 'issued' | 'consumed', amount: number) => {
    const fields = { customerId: code, voucherCode: code, type, amount, note: 'Devolución' };
    const { movement, event } = buildStoreCreditMovement(shop, shop.as('cashier'), fields);
    expect(event).toMatchObject({ aggregateId: code, type: 'StoreCreditMovementRecorded', payload: movement });
    await shop.readModelStore.saveStoreCreditMovement(movement);
  };
  await move('issued', 30);
  await move('consumed', 19.999);
  expect(await getStoreCreditBalance(shop, shop.tenantId, code)).toBe(10);
  expect(await getStoreCreditBalance(shop, shop.tenantId, code.toLowerCase())).toBe(0);
  expect(await listStoreCreditBalances(shop, shop.tenantId)).toMatchObject([{ ownerId: code, balance: 10 }]);
});
