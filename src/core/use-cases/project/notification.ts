import type { NotificationRecord } from '../../types/notifications';
import type { NotificationRead } from '../../types/read-model-store';
import { type Projection, savesPayload } from './projection';

export const notification: Projection<'notification'> = {
  NotificationRaised: savesPayload<NotificationRecord>(
    { notificationId: 'text', category: 'text', title: 'text', timestamp: 'text' },
    (store, raised) => store.saveNotification(raised),
  ),
  NotificationRead: savesPayload<NotificationRead>(
    { notificationId: 'text', userId: 'text', readAt: 'text' },
    (store, mark) => store.saveNotificationRead(mark),
  ),
};
