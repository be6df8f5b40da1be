import { shallowRef } from 'vue';
import type { CustomerReadModel } from '../../core/types/customers';
import { usePos } from '../stores/pos-store';
import { sharedReading } from './shared-reading';

const CHANGING: ReadonlySet<string> = new Set(['createCustomer', 'updateCustomer', 'deactivateCustomer']);

const customers = shallowRef<readonly CustomerReadModel[]>([]);
/** Changes made in this window; those of other terminals raise the core's `dataVersion`. */
let changes = 0;
let listening = false;
let known = '';

function listen() {
  if (listening) return;
  listening = true;
  usePos().$onAction(({ name, after }) => {
    if (CHANGING.has(name)) after(() => changes++);
  }, true);
}

const currentVersion = () => `${usePos().tenantId}/${usePos().dataVersion}/${changes}`;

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
  listen();
  return { customers, read: refresh };
}
