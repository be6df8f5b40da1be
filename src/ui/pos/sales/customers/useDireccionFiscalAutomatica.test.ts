import { beforeEach, expect, it } from 'vitest';
import { effectScope, nextTick, ref, shallowRef } from 'vue';
import type { CustomerReadModel } from '../../../../core/types/customers';
import type { OccasionalCustomer } from '../../../../core/types/sales';
import { openTestWindow } from '../../../stores/testing';
import { useDireccionFiscalAutomatica } from './useDireccionFiscalAutomatica';

const RUC = '20554478812';
let reachable = true;
const { pos, asked } = await openTestWindow({
  consultarRucFiscal: () => ({ razonSocial: 'BODEGA LUZ', direccion: ' AV. LIMA 123  INT. 4 ', ubigeo: '150122' }),
  updateCustomer: (changes) => {
    if (!reachable) throw new Error('Sin permiso.');
    return { ...(changes as CustomerReadModel), updatedAt: 'now' };
  },
});

const customer = shallowRef<CustomerReadModel | null>(null);
const occasional = shallowRef<OccasionalCustomer | null>(null);
const active = ref(false);
effectScope().run(() => useDireccionFiscalAutomatica(pos, customer, occasional, active));

const settle = () => new Promise((resolve) => setTimeout(resolve));
async function checkout(buyer: { customer?: object; occasional?: OccasionalCustomer }) {
  customer.value = buyer.customer ? ({ customerId: 'c1', ...buyer.customer } as CustomerReadModel) : null;
  occasional.value = buyer.occasional ?? null;
  active.value = true;
  await nextTick();
  await settle();
}

beforeEach(async () => {
  active.value = false;
  reachable = true;
  await nextTick();
  asked.length = 0;
});

const OFFICIAL = { address: 'AV. LIMA 123  INT. 4', addressUbigeo: '150122' };

it.each([
  ['no address', {}, OFFICIAL],
  ['the same address, written otherwise', { address: 'Av. Lima 123 int. 4' }, { addressUbigeo: '150122' }],
])('stores what is missing with %s', async (_, known, change) => {
  await checkout({ customer: { docNumber: RUC, ...known } });
  expect(customer.value).toEqual({ customerId: 'c1', ...change, updatedAt: 'now' });
});

it.each([
  ['another address', { docNumber: RUC, address: 'Jr. Puno 5' }, ['consultarRucFiscal']],
  ['a complete address', { docNumber: RUC, address: 'Jr. Puno 5', addressUbigeo: '210101' }, []],
  ['a DNI', { docNumber: '44875612' }, []],
])('leaves a customer with %s as they are', async (_, known, questions) => {
  await checkout({ customer: known });
  expect(customer.value).toEqual({ customerId: 'c1', ...known });
  expect(asked).toEqual(questions);
});

it('completes the address only for this sale if it can’t be stored', async () => {
  await checkout({ occasional: { name: 'Luz', docNumber: RUC } });
  expect(occasional.value).toEqual({ name: 'Luz', docNumber: RUC, ...OFFICIAL });

  active.value = false;
  await nextTick();
  reachable = false;
  await checkout({ customer: { docNumber: RUC } });
  expect(customer.value).toEqual({ customerId: 'c1', docNumber: RUC, ...OFFICIAL });
});

it('does not bring the customer back once the sale is charged', async () => {
  customer.value = { customerId: 'c1', docNumber: RUC } as CustomerReadModel;
  active.value = true;
  await nextTick();
  customer.value = null;
  await settle();
  expect(customer.value).toBeNull();
});
