import { canonicalJson } from '../../domain/canonical-json';
import { GENESIS_TIME } from '../../domain/events';
import { despuesDe } from '../../domain/settings/tenant-config';
import type { DomainEvent } from '../../types/events';
import type { TenantConfigStore } from '../../types/ports';
import type { TenantConfig } from '../../types/tenant-config';
import { afterEdit, editedRecord } from './projection';

const configOf = (event: DomainEvent) =>
  editedRecord<TenantConfig>(
    {
      paymentMethods: 'records',
      measurementMode: 'text',
      procurementMode: 'text',
      inventoryPolicy: 'text',
      stockRotationPolicy: 'text',
      costMethod: 'text',
      paymentPolicy: 'text',
    },
    event,
  );

/** The configuration as it was where somebody changed it. It never replaces a newer one. */
export async function saveConfigOf(event: DomainEvent, store: TenantConfigStore) {
  const { changed, entries, changedOn, ...config } = configOf(event);
  await store.saveTenantConfig(config, event.deviceTs);
  return true;
}

/** Somebody else may have changed other settings meanwhile: they stay. Earlier versions don't tell which they changed. */
export async function configChanged(event: DomainEvent, store: TenantConfigStore) {
  const { changed, entries, changedOn, ...config } = configOf(event);
  const { tenantId, deviceTs } = event;
  const known = await store.getByTenantId(tenantId);
  const version = (await store.getVersion?.(tenantId)) ?? GENESIS_TIME;
  if (!changed || !known || version === GENESIS_TIME) return saveConfigOf(event, store);
  const edited = afterEdit(known, { ...config, changed });
  // What no single event tells is newer than each of them: at its next start the terminal would take the newest whole.
  const isTold = canonicalJson(edited) === canonicalJson(config);
  await store.saveTenantConfig(edited, despuesDe(deviceTs, isTold || version > deviceTs ? version : deviceTs));
  return true;
}
