import { describe, expect, it } from 'vitest';
import type { Actor, PermissionKey, RoleCode } from '../types/actor';
import type { NotificationCategory } from '../types/notifications';
import type { SaleLine } from '../types/sales';
import {
  buildCashDiscrepancyNotification,
  buildNotificationFeed,
  buildPriceOverrideNotification,
  buildQuotationAcceptedNotification,
  buildVoidedSaleNotification,
  canSeeNotification,
} from './notifications';

const NOW = '2026-03-01T15:00:00.000Z';
const actor = (role: RoleCode, ...permissions: PermissionKey[]): Actor => ({
  tenantId: 't',
  userId: role,
  role,
  permissions,
});

it.each<[Actor, NotificationCategory[]]>([
  [actor('stocker'), ['restock', 'expiry', 'quotation_accepted', 'store_restock']],
  [actor('cashier'), ['restock', 'expiry', 'quotation_accepted']],
  [actor('cashier', 'see_purchase_cost'), ['restock', 'expiry', 'quotation_accepted', 'invoice_approval']],
  [
    actor('supervisor'),
    [
      'restock',
      'expiry',
      'quotation_accepted',
      'store_restock',
      'price_override',
      'ar_overdue',
      'cash_discrepancy',
      'sale_voided',
    ],
  ],
])('$role with $permissions sees %j', (who, seen) => {
  const all: NotificationCategory[] = [
    'restock',
    'expiry',
    'quotation_accepted',
    'store_restock',
    'invoice_approval',
    'price_override',
    'ar_overdue',
    'cash_discrepancy',
    'sale_voided',
  ];
  expect(all.filter((category) => canSeeNotification(who, category))).toEqual(seen);
  const strange = '__proto__' as NotificationCategory;
  expect(canSeeNotification(who, strange)).toBe(canSeeNotification(who, 'sale_voided'));
});

describe('the notice of', () => {
  const line = (name: string, unitPrice: number, listUnitPrice?: number) =>
    ({ name, quantity: 2, unitPrice, listUnitPrice }) as SaleLine;

  it('lowered prices names two lines and what they cost the shop', () => {
    const items = [line('Arroz', 4, 5), line('Azúcar', 3, 4), line('Sal', 1, 2), line('Té', 9, 8), line('Pan', 1)];
    expect(
      buildPriceOverrideNotification('t', { saleId: 's', documentNumber: 'V-01-000001', items }, NOW)?.detail,
    ).toBe('V-01-000001 · Arroz, Azúcar… · S/ 6.00 menos');
    expect(buildPriceOverrideNotification('t', { saleId: 's', items: [line('Té', 9, 8)] }, NOW)).toBeUndefined();
  });

  it.each([
    [-0.005, undefined, undefined],
    [-19.99, 'Faltante en caja', 'warn'],
    [20, 'Sobrante en caja', 'danger'],
  ])('a difference of %d in the drawer: %s, %s', (difference, title, severity) => {
    const notice = buildCashDiscrepancyNotification('t', { sessionId: 'c', terminalId: 'caja-1', difference }, NOW);
    expect([notice?.title, notice?.severity]).toEqual([title, severity]);
  });

  it('a voided sale and an accepted quotation', () => {
    expect(buildVoidedSaleNotification('t', { saleId: 'abcdefghij', total: 1234.5 }, NOW)).toMatchObject({
      notificationId: 'void:abcdefghij',
      detail: 'abcdefgh · S/ 1,234.50',
    });
    const held = { saleId: 'abcdefghij', orderNumber: 'PED-01-000007', total: 8 };
    expect(buildVoidedSaleNotification('t', held, NOW).detail).toBe('PED-01-000007 · S/ 8.00');
    const quotation = { quotationId: 'q', number: 'COT-01-000001', customerName: 'Rosa', total: 10 };
    expect(buildQuotationAcceptedNotification('t', quotation, NOW).detail).toBe('COT-01-000001 · Rosa · S/ 10.00');
  });
});

it('the feed hides what this user has read, and puts the serious first', () => {
  const shortage = buildCashDiscrepancyNotification('t', { sessionId: 'c', terminalId: 'x', difference: -50 }, NOW);
  const voided = buildVoidedSaleNotification('t', { saleId: 's', total: 10 }, NOW);
  if (!shortage) throw new Error('a shortage is a fact');
  const feed = (role: RoleCode, reads: string[], includeRead?: boolean) =>
    buildNotificationFeed(
      [],
      [voided, shortage],
      reads.map((notificationId) => ({ notificationId })),
      {
        includeRead,
        actor: actor(role),
      },
    ).map(({ id }) => id);
  expect(feed('supervisor', [])).toEqual(['cash:c', 'void:s']);
  expect(feed('supervisor', ['cash:c'])).toEqual(['void:s']);
  expect(feed('supervisor', ['cash:c'], true)).toEqual(['cash:c', 'void:s']);
  expect(feed('cashier', [])).toEqual([]);
});
