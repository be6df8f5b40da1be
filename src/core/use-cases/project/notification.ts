import type { NotificationRecord } from '../../types/notifications';
import type { NotificationRead } from '../../types/read-model-store';
import { type Projection, savesWhole } from './projection';

export const notification: Projection = {
  NotificationRaised: savesWhole<NotificationRecord>(
    null,
    { notificationId: 'text', category: 'text', title: 'text', timestamp: 'text' },
    (store, raised) => store.saveNotification(raised),
  ),
  NotificationRead: savesWhole<NotificationRead>(
    null,
    { notificationId: 'text', userId: 'text', readAt: 'text' },
    (store, mark) => store.saveNotificationRead(mark),
  ),
};
