import type { DomainEvent } from '../../types/events';
import type { TenantConfigStore } from '../../types/ports';
import type { TenantConfig } from '../../types/tenant-config';
import { wholeRecord } from './projection';

/** An older configuration never replaces a newer one, in whatever order the changes arrive. */
export async function saveConfigOf(event: DomainEvent, store: TenantConfigStore) {
  const config = wholeRecord<TenantConfig>(
    event.payload,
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
  await store.saveTenantConfig(config, event.deviceTs);
  return true;
}
