import type { PlaceRecords } from '../../types/read-model-store';
import * as tables from './record-tables';
import { codedRecords, records } from './records';
import type { Statements } from './statements';

export function placeRecords(sql: Statements): PlaceRecords {
  const sites = codedRecords(sql, tables.sites);
  const locations = codedRecords(sql, tables.locations);
  const notifications = records(sql, tables.notifications);

  return {
    saveSite: sites.save,
    getSiteById: sites.get,
    getSiteByCode: sites.getByCode,
    listSites: sites.listActive('name'),

    saveLocation: locations.save,
    getLocationById: locations.get,
    getLocationByCode: locations.getByCode,
    listLocations: locations.listActive('name'),

    saveNotification: notifications.save,
    listNotifications: notifications.where('tenant_id = ? AND timestamp >= ? ORDER BY timestamp DESC'),
    async saveNotificationRead({ tenantId, notificationId, userId, readAt }) {
      sql.run(
        `INSERT INTO core_notification_reads (tenant_id, notification_id, user_id, read_at) VALUES (?, ?, ?, ?)
         ON CONFLICT (tenant_id, notification_id, user_id) DO UPDATE SET read_at = excluded.read_at`,
        tenantId,
        notificationId,
        userId,
        readAt,
      );
    },
    listNotificationReads: async (tenantId, userId) =>
      sql.rows(
        `SELECT tenant_id AS tenantId, notification_id AS notificationId, user_id AS userId, read_at AS readAt
         FROM core_notification_reads WHERE tenant_id = ? AND user_id = ?`,
        tenantId,
        userId,
      ),
  };
}
