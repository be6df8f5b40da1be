import type { PlaceRecords } from '../../types/read-model-store';
import { instantText } from './kinds';
import { codedRecords, records } from './records';
import type { Statements } from './statements';
import * as tables from './tables/places';

export function placeRecords(sql: Statements): PlaceRecords {
  const sites = codedRecords(sql, tables.sites);
  const locations = codedRecords(sql, tables.locations);
  const notifications = records(sql, tables.notifications);
  const reads = records(sql, tables.notificationReads);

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
    listNotifications: (tenantId, since) =>
      notifications.select('tenant_id = $1 AND timestamp >= $2 ORDER BY timestamp DESC', tenantId, instantText(since)),
    saveNotificationRead: reads.save,
    listNotificationReads: reads.where('tenant_id = $1 AND user_id = $2'),
  };
}
