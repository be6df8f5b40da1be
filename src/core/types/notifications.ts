import type { CommandBase } from './actor';

/** Things that are the case now. They are worked out for every request, and disappear once they are solved. */
export type AlertCategory = 'restock' | 'expiry' | 'store_restock' | 'invoice_approval' | 'ar_overdue';
/** Things that happened. They are stored, and each person marks them as read for themselves. */
export type EventCategory = 'quotation_accepted' | 'price_override' | 'cash_discrepancy' | 'sale_voided';
export type NotificationCategory = AlertCategory | EventCategory;

export type NotificationSeverity = 'danger' | 'warn' | 'info';

/** The tab that the window opens for an item. */
export type NotificationTargetKind =
  | 'reabastecimiento'
  | 'reponer-tienda'
  | 'inventario'
  | 'facturas-compra'
  | 'cuentas-cobrar'
  | 'hist-ventas'
  | 'cotizaciones'
  | 'caja';

/** A stored notification. Its id is made from what happened, so raising the same one again replaces it. */
export interface NotificationRecord {
  tenantId: string;
  notificationId: string;
  category: EventCategory;
  severity: NotificationSeverity;
  title: string;
  detail: string;
  timestamp: string;
  targetKind: NotificationTargetKind;
  targetId?: string;
  createdAt: string;
}

interface FeedItem {
  id: string;
  severity: NotificationSeverity;
  title: string;
  detail: string;
  timestamp: string;
  target: { kind: NotificationTargetKind; id?: string; locationId?: string };
}

export interface AlertNotification extends FeedItem {
  kind: 'alert';
  category: AlertCategory;
}

export interface EventNotification extends FeedItem {
  kind: 'event';
  category: EventCategory;
  /** Whether the user who asks has read it. */
  read: boolean;
}

/** One item of the bell's feed. */
export type Notification = AlertNotification | EventNotification;

export interface MarkNotificationReadCommand extends CommandBase {
  notificationId: string;
}
