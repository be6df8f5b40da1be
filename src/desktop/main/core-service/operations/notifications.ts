import { DAY_MS } from '../../../../core/domain/calendar';
import {
  buildNotificationFeed,
  canSeeNotification,
  NOTIFICATION_HISTORY_DAYS,
} from '../../../../core/domain/notifications';
import type { Actor } from '../../../../core/types/actor';
import type { AlertNotification } from '../../../../core/types/notifications';
import type { Asynchronous } from '../../../../core/types/operations/form';
import type { NotificationsOperations } from '../../../../core/types/operations/notifications';
import type { CoreService } from '../core-service';
import { keptAnswer, latestPurchase, thisHour } from '../kept-answer';

export const notifications = (service: CoreService): Asynchronous<NotificationsOperations> => {
  const { alertsNow, lastAlerts } = keptAlerts(service);
  return {
    async getNotifications({ days = NOTIFICATION_HISTORY_DAYS, includeRead = false, known = false } = {}) {
      const { readModelStore: store, clock } = service.requireContext();
      const { actor } = service;
      const since = new Date(Date.parse(clock.nowISO()) - days * DAY_MS).toISOString();
      const [alerts, records, reads] = await Promise.all([
        known ? lastAlerts(actor) : alertsNow(actor),
        store.listNotifications(actor.tenantId, since),
        store.listNotificationReads(actor.tenantId, actor.userId),
      ]);
      return buildNotificationFeed(alerts, records, reads, { includeRead, actor });
    },
  };
};

/**
 * The bell asks every few minutes, and whenever somebody marks a notice as read. So the alerts are kept until something
 * is recorded or a new hour begins.
 */
function keptAlerts(service: CoreService) {
  let kept: { basis: string; alerts: AlertNotification[] } | undefined;
  let last: { of: string; alerts: AlertNotification[] } | undefined;
  const invoiceAlerts = keptInvoiceAlerts(service);
  async function alertsNow(actor: Actor) {
    const latestChange = await service.sqlite?.eventStore.latestChange(actor.tenantId);
    const basis = JSON.stringify([actor, thisHour(service), latestChange]);
    if (kept?.basis === basis) return kept.alerts;
    const { heavyReader } = service;
    const found = await Promise.all([
      heavyReader.read('listGoodsAlerts', actor),
      canSeeNotification(actor, 'ar_overdue') ? heavyReader.read('listDebtAlerts', actor) : [],
      invoiceAlerts(actor),
    ]);
    const alerts = found.flat();
    // Alerts about goods for the shop floor depend on the minute, so they aren't kept.
    const lasts = alerts.every(({ category }) => category !== 'store_restock');
    kept = lasts ? { basis, alerts } : undefined;
    last = { of: JSON.stringify(actor), alerts };
    return alerts;
  }

  /** The latest alerts, if they were found for this same person. Nobody gets those of somebody else. */
  const lastAlerts = (actor: Actor) => (last?.of === JSON.stringify(actor) ? last.alerts : []);
  return { alertsNow, lastAlerts };
}

/** These alerts need years of invoices and receptions, so they are kept until there is a new event about purchases. */
function keptInvoiceAlerts(service: CoreService) {
  const kept = keptAnswer<AlertNotification[]>();
  return async (actor: Actor) => {
    if (!canSeeNotification(actor, 'invoice_approval')) return [];
    return kept([actor, await latestPurchase(service)], () => service.heavyReader.read('listInvoiceAlerts', actor));
  };
}
