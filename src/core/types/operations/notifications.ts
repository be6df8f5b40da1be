import type { Notification } from '../notifications';
import type { PackingTable } from './form';

/** The bell. */
export interface NotificationsOperations {
  /** Facts of the last 90 days unless `days` says otherwise; those this worker has read only when asked for. */
  getNotifications(options?: { days?: number; includeRead?: boolean }): Notification[];
}

export const notificationsOperations: PackingTable<NotificationsOperations> = {
  getNotifications: 'given',
};
