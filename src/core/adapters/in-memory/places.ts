import { newestFirst } from '../../domain/text';
import type { LocationReadModel } from '../../types/locations';
import type { NotificationRecord } from '../../types/notifications';
import type { NotificationRead, PlaceRecords } from '../../types/read-model-store';
import type { SiteReadModel } from '../../types/sites';
import { codedShelf, shelf } from './shelf';

export function placeRecords(): PlaceRecords {
  const sites = codedShelf<SiteReadModel>(
    (site) => site.siteId,
    (site) => site.code,
  );
  const locations = codedShelf<LocationReadModel>(
    (location) => location.locationId,
    (location) => location.code,
  );
  const notifications = shelf<NotificationRecord>(({ tenantId, notificationId }) =>
    JSON.stringify([tenantId, notificationId]),
  );
  const reads = shelf<NotificationRead>(({ tenantId, notificationId, userId }) =>
    JSON.stringify([tenantId, notificationId, userId]),
  );

  return {
    saveSite: sites.save,
    getSiteById: sites.get,
    getSiteByCode: sites.getByCode,
    listSites: sites.listActive,

    saveLocation: locations.save,
    getLocationById: locations.get,
    getLocationByCode: locations.getByCode,
    listLocations: locations.listActive,

    saveNotification: notifications.save,
    listNotifications: async (tenantId, since) =>
      notifications.select(tenantId, ({ timestamp }) => timestamp >= since, newestFirst('timestamp')),
    saveNotificationRead: reads.save,
    listNotificationReads: async (tenantId, userId) => reads.select(tenantId, (read) => read.userId === userId),
  };
}
