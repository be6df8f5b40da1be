import type { CommandBase } from './actor';

/** Present states, computed on every request; they vanish once solved. */
export type AlertCategory = 'restock' | 'expiry' | 'store_restock' | 'invoice_approval' | 'ar_overdue';
/** Facts that happened; stored, and read by each person for themselves. */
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

/** A stored fact. Its id follows from the fact, so raising it again replaces it. */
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
  /** By the user who asks. */
  read: boolean;
}

/** One item of the bell's feed. */
export type Notification = AlertNotification | EventNotification;

export interface MarkNotificationReadCommand extends CommandBase {
  notificationId: string;
}
