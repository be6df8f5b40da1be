import { type MaybeRefOrGetter, type Ref, toValue, watch } from 'vue';
import { digitsOf, documentKind } from '../../../../core/domain/documents/customer-documents';
import type { CustomerReadModel } from '../../../../core/types/customers';
import type { OccasionalCustomer } from '../../../../core/types/sales';
import type { usePos } from '../../../stores/pos-store';
import { askRegistry, type OfficialData } from './registry-lookup';

type Address = Pick<CustomerReadModel, 'address' | 'addressUbigeo'>;

const comparable = (address: string) => address.trim().replace(/\s+/g, ' ').toUpperCase();

/** What the registry adds to an address. One that was typed otherwise stands: the customer may have moved. */
function completion({ address = '', addressUbigeo }: Address, official: OfficialData): Address | null {
  if (!official.address) return null;
  const ubigeo = official.ubigeo ? { addressUbigeo: official.ubigeo } : null;
  if (!address.trim()) return { address: official.address, ...ubigeo };
  return !addressUbigeo && comparable(address) === comparable(official.address) ? ubigeo : null;
}

/**
 * A factura carries the fiscal address of its customer. Once the checkout starts, what is missing of it is asked of the
 * registry and kept with the customer.
 */
export function useDireccionFiscalAutomatica(
  pos: ReturnType<typeof usePos>,
  customer: Ref<CustomerReadModel | null | undefined>,
  occasional: Ref<OccasionalCustomer | null | undefined>,
  active: MaybeRefOrGetter<boolean>,
) {
  const buyer = () => customer.value ?? occasional.value;

  async function complete() {
    const before = buyer();
    if (!before || documentKind(before.docNumber) !== 'RUC') return;
    if (before.address?.trim() && before.addressUbigeo) return;

    const ruc = digitsOf(before.docNumber);
    const official = await askRegistry(ruc, () => toValue(active) && digitsOf(buyer()?.docNumber) === ruc);
    const current = buyer();
    const change = official && current && completion(current, official);
    if (!change) return;
    if (customer.value) await keep(customer.value, change);
    else if (occasional.value) occasional.value = { ...occasional.value, ...change };
  }

  async function keep({ customerId }: CustomerReadModel, change: Address) {
    // Without it stored, this sale's documents still carry the address.
    const stored = await pos.updateCustomer({ customerId, ...change }).catch(() => null);
    // By now the sale may be charged and the next customer be served.
    if (customer.value?.customerId === customerId) customer.value = stored ?? { ...customer.value, ...change };
  }

  watch(
    () => toValue(active),
    (isActive) => {
      if (isActive) void complete();
    },
  );
}
