import { beforeEach, expect, it } from 'vitest';
import { stockProduct } from '../../testing/selling';
import { createTestShop, type TestShop } from '../../testing/shop';
import {
  closeConsignmentAgreement,
  createConsignmentAgreement,
  createConsignmentSettlement,
  listConsignmentSettlements,
  receiveConsignmentStock,
  returnConsignmentStock,
} from './consignment';

let shop: TestShop;
let who: ReturnType<TestShop['as']>;

beforeEach(async () => {
  shop = await createTestShop();
  who = shop.as('supervisor');
  await stockProduct(shop, 'lentes', 5);
});

const agree = () => createConsignmentAgreement(shop, { ...who, supplierName: ' Óptica ', startsAt: '2026-01-01' });
const goods = { productId: 'lentes', locationId: 'tienda', quantity: 3 };

it('consigned goods go back under their own agreement, until it closes', async () => {
  const { agreementId, supplierName } = await agree();
  const other = await agree();
  expect(supplierName).toBe('Óptica');
  await receiveConsignmentStock(shop, { ...who, agreementId, ...goods });
  await expect(returnConsignmentStock(shop, { ...who, ...other, ...goods })).rejects.toThrow('stock negativo');
  const { balance } = await returnConsignmentStock(shop, { ...who, agreementId, ...goods, quantity: 1 });
  expect(balance).toMatchObject({ ownership: 'consigned', consignmentAgreementId: agreementId, quantity: 2 });

  const told = await shop.adapters.syncOutboxStore.listPending(1000, 'shop');
  expect(told.at(-1)).toMatchObject({
    type: 'ConsignmentStockReturned',
    aggregateType: 'consignment',
    aggregateId: agreementId,
    schemaVersion: '2',
    payload: { movement: { quantity: 1 }, consumed: [{ quantity: 1 }] },
  });

  const close = () => closeConsignmentAgreement(shop, { ...who, agreementId, endsAt: '2026-02-01' });
  expect(await close()).toMatchObject({ status: 'closed', endsAt: '2026-02-01' });
  await expect(close()).rejects.toThrow('ya está cerrada');
  await expect(receiveConsignmentStock(shop, { ...who, agreementId, ...goods })).rejects.toThrow(
    'no admite más ingresos',
  );
  await expect(returnConsignmentStock(shop, { ...who, agreementId, ...goods })).rejects.toThrow(
    'no admite devoluciones',
  );

  const lines = [
    { productId: 'lentes', quantity: 3, unitCost: 2.499 },
    { productId: 'lentes', quantity: 1, unitCost: 0.1 },
  ];
  const settled = await createConsignmentSettlement(shop, { ...who, agreementId, lines });
  expect(settled).toMatchObject({ supplierName: 'Óptica', total: 7.6, lines: [{ unitCost: 2.5, lineTotal: 7.5 }, {}] });
  expect(await listConsignmentSettlements(shop, 'shop')).toEqual([settled]);
});
