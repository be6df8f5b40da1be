import fc from 'fast-check';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { assertPromotionValid } from '../../../core/domain/catalogue/promotions';
import { DomainError } from '../../../core/domain/domain-error';
import type { PromotionFields } from '../../../core/types/promotions';
import type { TenantConfig } from '../../../core/types/tenant-config';
import { createPriceList, updatePriceList } from '../../../core/use-cases/catalogue/price-lists';
import { updateProduct } from '../../../core/use-cases/catalogue/products';
import { createPromotion, setPromotionActive, updatePromotion } from '../../../core/use-cases/catalogue/promotions';
import { createCustomer, updateCustomer } from '../../../core/use-cases/documents/customers';
import { updateSupplier } from '../../../core/use-cases/restock/suppliers';
import { updateSite } from '../../../core/use-cases/settings/sites';
import { updateBusinessProfile, updatePolicies } from '../../../core/use-cases/settings/tenant-config';
import { Company, companyAt, PRODUCTS, type Till } from '../testing/tills-apart';
import { reaplicarUltimaConfig } from './stored-config';

/* Two people who edit one record of the shop's lists, at tills that can't see each other. */

let company: Company;
let first: Till;
let second: Till;

beforeEach(async () => {
  company = await Company.open(2);
  [first, second] = company.tills as [Till, Till];
});
afterEach(() => company.close());

const by = (till: Till) => till.as('supervisor');

interface Edits {
  /** Makes the record, where the company has none yet. */
  begin?(till: Till): Promise<string>;
  one(till: Till, id: string): Promise<unknown>;
  other(till: Till, id: string): Promise<unknown>;
  read(till: Till, id: string): Promise<unknown>;
  both: object;
}

const promotionOf =
  (terms: Pick<PromotionFields, 'scope' | 'benefit' | 'value' | 'productIds'>) => async (till: Till) => {
    const year = { startsAt: '2026-01-01T05:00:00.000Z', endsAt: '2027-01-01T04:59:59.999Z' };
    return (await createPromotion(till, { ...by(till), ...year, name: 'Feriado', ...terms })).promotionId;
  };

const EDITS: Record<string, Edits> = {
  'a price and a name of a product': {
    one: (till) => updateProduct(till, { ...by(till), productId: 'arroz', salePrice: 12 }),
    other: (till) => updateProduct(till, { ...by(till), productId: 'arroz', name: 'Arroz extra', gtin: '7750001' }),
    read: (till) => till.readModelStore.getProductById('arroz'),
    both: { presentations: [{ salePrice: 12 }, {}], name: 'Arroz extra', gtin: '7750001' },
  },
  'the price of a unit and that of a box': {
    one: (till) => updateProduct(till, { ...by(till), productId: 'arroz', salePrice: 12 }),
    other: (till) => {
      const box = { unitCode: 'BX', conversionFactor: 12, salePrice: 90, gtin: '7750002' };
      return updateProduct(till, { ...by(till), productId: 'arroz', presentations: [box] });
    },
    read: (till) => till.readModelStore.getProductById('arroz'),
    both: { presentations: [{ salePrice: 12 }, { salePrice: 90, gtin: '7750002' }] },
  },
  'the credit limit of a customer and where the till delivers': {
    begin: async (till) =>
      (await createCustomer(till, { ...by(till), code: 'R', name: 'Rosa', phone: '9' })).customerId,
    one: (till, customerId) => updateCustomer(till, { ...by(till), customerId, creditLimit: 50, phone: '' }),
    other: (till, customerId) =>
      updateCustomer(till, { ...till.as('cashier'), customerId, deliveryAddresses: [{ address: 'Grau 1' }] }),
    read: (till, id) => till.readModelStore.getCustomerById(id),
    both: { creditLimit: 50, deliveryAddresses: [{ address: 'Grau 1' }] },
  },
  'the percentage and an agreed price of a list': {
    begin: async (till) => (await createPriceList(till, { ...by(till), code: 'M', name: 'Mayor' })).priceListId,
    one: (till, priceListId) => updatePriceList(till, { ...by(till), priceListId, adjustmentPct: -5 }),
    other: (till, priceListId) => {
      const items = [{ productId: 'arroz', unitCode: 'NIU', salePrice: 8 }];
      return updatePriceList(till, { ...by(till), priceListId, items });
    },
    read: (till, id) => till.readModelStore.getPriceListById(id),
    both: { adjustmentPct: -5, items: [{ salePrice: 8 }] },
  },
  'prices agreed for two products of a list': {
    begin: async (till) => {
      const items = ['leche', 'azucar'].map((productId) => ({ productId, unitCode: 'NIU', salePrice: 5 }));
      return (await createPriceList(till, { ...by(till), code: 'M', name: 'Mayor', items })).priceListId;
    },
    one: (till, priceListId) => {
      const items = [{ productId: 'leche', unitCode: 'NIU', salePrice: 4 }];
      return updatePriceList(till, { ...by(till), priceListId, items });
    },
    other: async (till, priceListId) => {
      const { items = [] } = (await till.readModelStore.getPriceListById(priceListId)) ?? {};
      const agreed = { productId: 'arroz', unitCode: 'NIU', salePrice: 8 };
      return updatePriceList(till, { ...by(till), priceListId, items: [...items, agreed] });
    },
    read: async (till, id) => {
      const list = await till.readModelStore.getPriceListById(id);
      return { prices: list?.items.map(({ productId, salePrice }) => `${productId} ${salePrice}`).sort() };
    },
    both: { prices: ['arroz 8', 'leche 4'] },
  },
  'the name and the telephone of a supplier': {
    one: (till) => updateSupplier(till, { ...by(till), supplierId: 'lima', name: 'Lima SAC' }),
    other: (till) => updateSupplier(till, { ...by(till), supplierId: 'lima', phone: '999' }),
    read: (till) => till.readModelStore.getSupplierById('lima'),
    both: { name: 'Lima SAC', phone: '999' },
  },
  'a promotion that is switched off and its discount': {
    begin: promotionOf({ scope: 'all', benefit: 'percent', value: 10 }),
    one: (till, promotionId) => setPromotionActive(till, { ...by(till), promotionId, active: false }),
    other: (till, promotionId) => updatePromotion(till, { ...by(till), promotionId, value: 15 }),
    read: (till, id) => till.readModelStore.getPromotionById(id),
    both: { active: false, value: 15 },
  },
  'the discount of a promotion and its products': {
    begin: promotionOf({ scope: 'products', productIds: ['arroz'], benefit: 'percent', value: 10 }),
    one: (till, promotionId) => updatePromotion(till, { ...by(till), promotionId, value: 15, minQuantity: 3 }),
    other: (till, promotionId) =>
      updatePromotion(till, { ...by(till), promotionId, name: 'Feriado largo', productIds: ['arroz', 'leche'] }),
    read: (till, id) => till.readModelStore.getPromotionById(id),
    both: { value: 15, minQuantity: 3, name: 'Feriado largo', productIds: ['arroz', 'leche'] },
  },
  'the name and the address of a shop': {
    one: (till) => updateSite(till, { ...by(till), siteId: 'SUR', name: 'Surco' }),
    other: (till) => updateSite(till, { ...by(till), siteId: 'SUR', address: 'Grau 1' }),
    read: (till) => till.readModelStore.getSiteById('SUR'),
    both: { name: 'Surco', address: 'Grau 1' },
  },
  'two settings of the company': {
    one: (till) => updatePolicies(till, { ...by(till), layawayDays: 10 }),
    other: (till) => updateBusinessProfile(till, { ...by(till), tradeName: 'Bodega Rosa' }),
    read: (till) => till.tenantConfigStore.getByTenantId('shop'),
    both: { layawayDays: 10, businessProfile: { tradeName: 'Bodega Rosa' } },
  },
};

const orders = Object.keys(EDITS).flatMap((what) => [[what, 'first'] as const, [what, 'second'] as const]);

it.each(orders)('%s both stay; the %s till is heard first', async (what, order) => {
  const { begin, one, other, read, both } = EDITS[what] ?? expect.unreachable();
  const id = (await begin?.(first)) ?? '';
  await company.exchangeAll();
  await one(first, id);
  await other(second, id);
  await company.exchangeAll(order === 'first' ? [first, second] : [second, first]);
  for (const till of company.tills) expect(await read(till, id)).toMatchObject(both);
  expect(companyAt(second)).toEqual(companyAt(first));
});

it('an edit holds whole where an older terminal made it, which sends on the names of an earlier one', async () => {
  await updateProduct(first, { ...by(first), productId: 'arroz', salePrice: 12 });
  await company.exchangeAll();
  const heard = company.events.at(-1) ?? expect.unreachable();
  const payload = { ...(heard.payload as object), name: 'Arroz extra' };
  company.events.push({ ...heard, eventId: 'older', idempotencyKey: 'older', terminalId: 'till-9', payload });
  await company.exchangeAll();
  for (const till of company.tills) {
    expect(await till.readModelStore.getProductById('arroz')).toMatchObject({ name: 'Arroz extra' });
  }
});

const OFFERS = {
  percent: { benefit: 'percent', value: 15 },
  'a price': { benefit: 'fixed_price', value: 4, scope: 'products', productIds: ['leche'] },
  combo: { benefit: 'bundle_price', value: 9, bundleItems: PRODUCTS.map((productId) => ({ productId, quantity: 1 })) },
  goods: { scope: 'products', productIds: [...PRODUCTS] },
  'one product': { scope: 'products', productIds: ['arroz'] },
  everything: { scope: 'all' },
  longer: { endsAt: '2027-07-01T04:59:59.999Z' },
} satisfies Record<string, Partial<PromotionFields>>;

const SETTINGS: Partial<TenantConfig>[] = [{ layawayDays: 10 }, { layawayDays: 20 }, { returnWindowDays: 5 }];

const anEdit = fc.record({
  at: fc.nat(2),
  terms: fc.constantFrom(...Object.values<Partial<PromotionFields>>(OFFERS)),
  settings: fc.constantFrom(...SETTINGS),
  meet: fc.nat(3),
});

it('whatever people change of a promotion and the settings, all tills end with the same, and with one that can be', async () => {
  await fc.assert(
    fc.asyncProperty(fc.array(anEdit, { minLength: 2, maxLength: 12 }), async (edits) => {
      const shops = await Company.open(3);
      const [opener = expect.unreachable()] = shops.tills;
      const promotionId = await promotionOf({ scope: 'all', benefit: 'percent', value: 10 })(opener);
      await shops.exchangeAll();
      for (const { at, terms, settings, meet } of edits) {
        const till = shops.tills[at] ?? opener;
        shops.pass();
        await updatePromotion(till, { ...by(till), promotionId, ...terms }).catch((refusal) =>
          expect(refusal).toBeInstanceOf(DomainError),
        );
        await updatePolicies(till, { ...by(till), ...settings });
        if (meet === 0) await shops.exchange(till);
      }
      await shops.exchangeAll();
      await shops.exchange(await shops.openTill());
      const seen = [];
      for (const till of shops.tills) {
        // As at its next start.
        const newest = await till.adapters.eventStore.latestEvent('shop', 'shop', 'TenantConfigUpdated');
        await reaplicarUltimaConfig(till.tenantConfigStore, 'shop', newest);
        const promotion = await till.readModelStore.getPromotionById(promotionId);
        assertPromotionValid(promotion ?? expect.unreachable());
        const { updatedAt, ...terms } = promotion ?? expect.unreachable();
        seen.push({ terms, settings: await till.tenantConfigStore.getByTenantId('shop') });
      }
      for (const other of seen) expect(other).toEqual(seen[0]);
      shops.close();
    }),
    { numRuns: 20 },
  );
}, 60_000);
