import type { Notification } from '../notifications';
import type { PackingTable } from './form';

/** The bell. */
export interface NotificationsOperations {
  /**
   * Events of the last 90 days unless `days` says otherwise; those that this worker has read only if they are asked
   * for. In a large shop it takes a second to work out the alerts. With `known` the answer comes at once, with the
   * alerts that were worked out last.
   */
  getNotifications(options?: { days?: number; includeRead?: boolean; known?: boolean }): Notification[];
}

export const notificationsOperations: PackingTable<NotificationsOperations> = {
  getNotifications: 'given',
};
