import { describe, expect, it } from 'vitest';
import { aSale } from '../../testing/records';
import { createTestShop } from '../../testing/shop';
import type { SaleReturnReadModel } from '../../types/returns';
import { createCustomer } from '../documents/customers';
import { getCustomerStatement, listCustomerAging, listCustomerBalances, recordCustomerPayment } from './receivables';

/** Rosa took goods for 100 on credit. */
async function shopWithDebt() {
  const shop = await createTestShop();
  const cashier = shop.as('cashier');
  const { customerId } = await createCustomer(shop, { ...cashier, code: 'rosa', name: 'Rosa' });
  const payments = [{ methodCode: 'credit', amount: 100, at: '2026-01-05T10:00:00.000Z' }];
  await shop.readModelStore.saveSale(
    aSale('on-credit', { customerId, payments, totals: { subtotal: 84.75, taxTotal: 15.25, total: 100 } }),
  );
  const collect = (amount: number, methodCode = 'cash', operationId?: string) =>
    recordCustomerPayment(shop, { ...cashier, customerId, amount, methodCode, operationId, note: ' ' });
  return { shop, customerId, collect };
}

const session = {
  tenantId: 'shop',
  sessionId: 'shift',
  terminalId: 'till-1',
  cashierId: 'cashier',
  openedAt: '2026-01-05T08:00:00.000Z',
  openedAmount: 0,
  status: 'open',
} as const;

describe('a collection', () => {
  it('takes up to what is owed, and no cent more', async () => {
    const { collect } = await shopWithDebt();
    await expect(collect(100.01)).rejects.toThrow('El cobro (100.01) supera el saldo pendiente (100).');
    await collect(99.5);
    await collect(0.5);
    await expect(collect(0.01)).rejects.toThrow('supera el saldo pendiente (0)');
  });

  it('goes into the drawer only if it is cash', async () => {
    const { shop, collect } = await shopWithDebt();
    expect((await collect(10)).sessionId).toBeUndefined();
    await shop.readModelStore.saveCashSession(session);
    expect((await collect(10)).sessionId).toBe('shift');
    expect((await collect(10, 'card')).sessionId).toBeUndefined();
  });

  it.each([
    [0, 'cash', 'El monto del cobro debe ser mayor a cero.'],
    [10, 'store_credit', 'Método de pago no encontrado.'],
    [10, 'credit', 'No se puede cobrar una deuda con crédito.'],
    // Such a payment would appear in no drawer, no wallet and no bank account.
    [10, 'mixed', 'Registra un cobro por cada medio'],
  ])('of %d by %s is refused', async (amount, methodCode, message) => {
    const { collect } = await shopWithDebt();
    await expect(collect(amount, methodCode)).rejects.toThrow(message);
  });

  it('counts once, however often it is sent', async () => {
    const { shop, customerId, collect } = await shopWithDebt();
    const first = await collect(40, 'cash', 'op-1');
    expect(await collect(40, 'cash', 'op-1')).toMatchObject({ paymentId: first.paymentId });
    expect(await getCustomerStatement(shop, shop.tenantId, customerId)).toMatchObject({ paid: 40, balance: 60 });
  });
});

it('goods that came back are taken off the debt, in every view', async () => {
  const { shop, customerId, collect } = await shopWithDebt();
  await shop.readModelStore.saveSaleReturn({
    tenantId: 'shop',
    returnId: 'back',
    originalSaleId: 'on-credit',
    terminalId: 'till-1',
    locationId: 'tienda',
    cashierId: 'supervisor',
    createdAt: '2026-01-06T10:00:00.000Z',
    items: [],
    totals: { subtotal: 59.32, taxTotal: 10.68, total: 70 },
    refunds: [{ methodCode: 'credit', amount: 70 }],
    restockCost: 0,
    documentNumber: 'NC-01-000001',
  } satisfies SaleReturnReadModel);
  await expect(collect(31)).rejects.toThrow('supera el saldo pendiente (30)');
  expect(await listCustomerBalances(shop, shop.tenantId)).toMatchObject([{ customerId, balance: 30 }]);
  expect(await listCustomerAging(shop, shop.tenantId)).toMatchObject([{ name: 'Rosa', total: 30 }]);
  expect(await getCustomerStatement(shop, shop.tenantId, customerId)).toMatchObject({ balance: 30 });
  expect(await getCustomerStatement(shop, 'other', customerId)).toBeNull();
});
