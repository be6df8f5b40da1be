import { expect, it } from 'vitest';
import { buildVoidedSaleNotification } from '../domain/notifications';
import { createTestShop } from '../testing/shop';
import { markNotificationRead, raiseNotification } from './notifications';

const START = '2000';

it('a notice is stored once, and each person marks it as read only for themselves', async () => {
  const shop = await createTestShop();
  const { actor, terminalId } = shop.as('supervisor');
  const raise = (total: number) => {
    const notice = buildVoidedSaleNotification(shop.tenantId, { saleId: 's', total }, shop.clock.nowISO());
    return raiseNotification(shop, actor, terminalId, notice);
  };
  await raise(10);
  await raise(12);
  await raiseNotification(shop, actor, terminalId, undefined);
  expect(await shop.readModelStore.listNotifications(shop.tenantId, START)).toMatchObject([{ detail: 's · S/ 12.00' }]);

  await markNotificationRead(shop, { actor, terminalId, notificationId: 'void:s' });
  const readBy = async (userId: string) =>
    (await shop.readModelStore.listNotificationReads(shop.tenantId, userId)).length;
  expect([await readBy('supervisor'), await readBy('admin')]).toEqual([1, 0]);
});

it('a notice that can’t be stored doesn’t stop its command', async () => {
  const shop = await createTestShop();
  const { actor, terminalId } = shop.as('supervisor');
  const broken = {
    ...shop,
    readModelStore: { ...shop.readModelStore, saveNotification: () => Promise.reject(new Error('disk full')) },
  };
  const notice = buildVoidedSaleNotification(shop.tenantId, { saleId: 's', total: 1 }, shop.clock.nowISO());
  const command = shop.transactionManager.runInTransaction(async () => {
    await raiseNotification(broken, actor, terminalId, notice);
    return 'voided';
  });
  await expect(command).resolves.toBe('voided');
  expect(await shop.eventStore.listByAggregate(notice.notificationId)).toEqual([]);
});
