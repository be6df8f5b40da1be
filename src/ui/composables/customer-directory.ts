import { shallowRef } from 'vue';
import type { CustomerReadModel } from '../../core/types/customers';
import { usePos } from '../stores/pos-store';
import { sharedReading } from './shared-reading';

const customers = shallowRef<readonly CustomerReadModel[]>([]);
let known = '';

const currentVersion = () => `${usePos().tenantId}/${usePos().areaVersions.customer ?? 0}`;

const refresh = sharedReading(async () => {
  // A change during the reading calls for another one.
  for (let version = currentVersion(); version !== known; version = currentVersion()) {
    customers.value = await usePos().listCustomers(true);
    known = version;
  }
});

/**
 * The window's one list of customers, inactive ones too, by name. A shop has tens of thousands of them, so `read` asks
 * the core only when one may have changed. It fails where the core does and leaves the list as it was.
 */
export function useCustomerDirectory() {
  return { customers, read: refresh };
}
