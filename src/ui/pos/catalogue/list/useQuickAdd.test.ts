import { beforeEach, expect, it, vi } from 'vitest';
import { h } from 'vue';
import { aProduct } from '../../../../core/testing/records';
import type { CategoryReadModel } from '../../../../core/types/categories';
import type { MasterCard, MasterLookupResult } from '../../../../core/types/master-cards';
import { createTestApp, openTestWindow } from '../../../stores/testing';
import { useQuickAdd } from './useQuickAdd';

const card = (gtin: string, name: string) => ({ gtin, name, rubro: 'bebidas' }) as MasterCard;

const WATER = aProduct('agua', {
  name: 'Agua Cumbre 625 ml',
  gtin: '111111',
  baseUnitCode: 'unit',
  presentations: [
    { unitCode: 'unit', conversionFactor: 1, salePrice: 2 },
    { unitCode: 'box', conversionFactor: 24, salePrice: 40, gtin: '333333' },
  ],
});

let categories: CategoryReadModel[] = [];
let known: MasterLookupResult | null = null;
let refusal = '';
const sent: [string, unknown][] = [];

const { push } = await openTestWindow({
  listCatalogue: () => ({ revision: 1, complete: true, products: [WATER] }),
  listCategories: () => categories,
  listAttributeDefinitions: () => [],
  lookupMasterProduct: () => known,
  searchMasterProducts: () => [card('1', 'Agua Cumbre'), card('2', 'Agua Cumbre con gas')],
  getProduct: () => WATER,
  createCategory(request) {
    sent.push(['createCategory', request]);
    const created = { categoryId: 'c1', name: 'Bebidas', active: true } as CategoryReadModel;
    categories = [created];
    return created;
  },
  createProduct(request) {
    sent.push(['createProduct', request]);
    if (refusal) throw new Error(refusal);
    return WATER;
  },
  updateProduct(request) {
    sent.push(['updateProduct', request]);
  },
});
await push({ isInitialized: true });

beforeEach(() => {
  sent.length = 0;
  refusal = '';
  known = null;
  globalThis.requestIdleCallback = () => 0;
});

async function search(query: string) {
  const found: ReturnType<typeof useQuickAdd>[] = [];
  createTestApp({
    setup() {
      found.push(useQuickAdd(query));
      return () => h('p');
    },
  }).mount({ parent: null });
  const [add] = found;
  if (!add) throw new Error('Nothing was mounted.');
  await vi.waitUntil(() => !add.searching);
  return add;
}

it('adds a pack to the presentations of a product that the shop already sells loose', async () => {
  known = { card: card('222222', 'Agua Cumbre 625 ml six pack'), loose: [card('111111', 'Agua Cumbre 625 ml')] };
  const add = await search('222222');
  expect(await add.confirm()).toBeUndefined();
  expect([add.error, sent]).toEqual(['Pon el precio del six-pack.', []]);

  add.price = 11;
  expect(await add.confirm()).toBe('Agua Cumbre 625 ml · six-pack de 6');
  const [, box] = WATER.presentations;
  const sixPack = { unitCode: 'sixpack', conversionFactor: 6, salePrice: 11, gtin: '222222' };
  expect(sent).toEqual([['updateProduct', { productId: 'agua', presentations: [box, sixPack] }]]);
});

it('creates no second category when the first try was refused', async () => {
  known = { card: card('444444', 'Jugo de piña') };
  refusal = 'El código 444444 ya es de «Jugo».';
  const add = await search('444444');
  add.price = 3;
  await add.confirm();
  expect([add.error, add.price]).toEqual([refusal, 3]);
  refusal = '';
  expect(await add.confirm()).toBe('Jugo de piña');
  expect(sent.map(([name]) => name)).toEqual(['createCategory', 'createProduct', 'createProduct']);
  expect(sent.at(-1)?.[1]).toMatchObject({ categoryId: 'c1', salePrice: 3, gtin: '444444' });
});

it('lists the products that a name may mean, and says if there is none', async () => {
  expect((await search('agua')).state).toBe('candidatos');
  expect((await search('555555')).state).toBe('nada');
});
