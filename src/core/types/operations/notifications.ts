import type { Notification } from '../notifications';
import type { PackingTable } from './form';

/** The bell. */
export interface NotificationsOperations {
  /**
   * Facts of the last 90 days unless `days` says otherwise; those this worker has read only when asked for. Working out
   * the alerts takes a large shop a second: `known` answers at once, with those that were worked out last.
   */
  getNotifications(options?: { days?: number; includeRead?: boolean; known?: boolean }): Notification[];
}

export const notificationsOperations: PackingTable<NotificationsOperations> = {
  getNotifications: 'given',
};
