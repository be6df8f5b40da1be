import type { LocationReadModel } from '../../../types/locations';
import type { NotificationRecord } from '../../../types/notifications';
import type { NotificationRead } from '../../../types/read-model-store';
import type { SiteReadModel } from '../../../types/sites';
import { recordTable } from '../table';

export const sites = recordTable<SiteReadModel>(
  'core_sites',
  {
    tenantId: 'text',
    siteId: 'text',
    code: 'text',
    name: 'text',
    active: 'flag',
    createdAt: 'text',
    updatedAt: 'text',
    address: 'text',
    ubigeo: 'text',
    establishmentCode: 'text',
    transferMode: 'text',
    restock: 'json',
    yape: 'json',
  },
  { indexes: ['(tenant_id, code)'] },
);

export const locations = recordTable<LocationReadModel>(
  'core_locations',
  {
    tenantId: 'text',
    locationId: 'text',
    code: 'text',
    name: 'text',
    type: 'text',
    active: 'flag',
    createdAt: 'text',
    updatedAt: 'text',
    address: 'text',
    ubigeo: 'text',
    establishmentCode: 'text',
    initialLoad: 'json',
    siteId: 'filled',
  },
  { indexes: ['(tenant_id, code)'] },
);

export const notifications = recordTable<NotificationRecord>(
  'core_notifications',
  {
    tenantId: 'text',
    notificationId: 'text',
    category: 'text',
    severity: 'text',
    title: 'text',
    detail: 'text',
    timestamp: 'instant',
    targetKind: 'text',
    targetId: 'text',
    createdAt: 'instant',
  },
  { key: ['tenantId', 'notificationId'], kept: ['createdAt'], indexes: ['(tenant_id, timestamp)'] },
);

export const notificationReads = recordTable<NotificationRead>(
  'core_notification_reads',
  { tenantId: 'text', notificationId: 'text', userId: 'text', readAt: 'instant' },
  { key: ['tenantId', 'notificationId', 'userId'], indexes: ['(tenant_id, user_id)'] },
);
