import { expect, test } from 'vitest';
import type { AttributeDefinitionReadModel } from '../../types/attributes';
import { addAttributeValueToModel, buildAttributeDefinitionModel } from './attributes';
import { buildCategoryModel } from './categories';
import { detectPack, isSameProduct, planProductFromMaster } from './master-planning';

test.each([
  ['Gaseosa pack x 15', 'pack', 15],
  ['Cerveza sixpack', 'sixpack', 6],
  ['Huevos docena', 'dozen', 12],
  ['Yogur x 6 un', 'pack', 6],
  ['Cerveza caja de 24 un', 'box', 24],
  ['Agua 12 pack', 'pack', 12],
  ['Yogur 1 un', undefined, undefined],
  ['Caja de 24', undefined, undefined],
  ['Pack x6 latas', undefined, undefined],
  ['Pack detergente 500 g', undefined, undefined],
])('"%s" is a %s of %s', (name, unitCode, size) => {
  expect(detectPack({ name })).toEqual(unitCode && { unitCode, size });
});

test('a size that the name doesn’t show is taken from the content', () => {
  expect(detectPack({ name: 'Pack x6 latas', contentUnit: 'UN', contentValue: 6 })).toEqual({
    unitCode: 'pack',
    size: 6,
  });
});

test.each([
  ['Gaseosa cola 500ml six pack', 'Gaseosa cola 500ml', true],
  ['Gaseosa cola 500ml six pack', 'Gaseosa cola light 500ml', false],
  ['Gaseosa cola 500ml', 'GASEOSA COLA 500ML', false],
  ['Chocolate Kit Kat 40g pack x 12', 'Chocolate Kit Kat 40g', true],
  ['Kit escolar colores pack', 'Kit escolar colores', false],
  ['Pañal talla 2/3 pack x 12 un', 'Pañal talla 2/4 bebe', false],
  ['Galleta soda 6 pack', 'Galleta vainilla', false],
])('"%s" and "%s" are the same product: %s', (pack, candidate, same) => {
  expect(isSameProduct(pack, candidate)).toBe(same);
});

const category = (name: string, active = true) => ({
  ...buildCategoryModel({ tenantId: 'shop', categoryId: name, code: name, name, nowISO: '' }),
  active,
});
const define = (code: string, changes: Partial<AttributeDefinitionReadModel>) =>
  buildAttributeDefinitionModel({
    tenantId: 'shop',
    attributeId: code,
    code,
    name: code,
    dataType: 'list',
    appliesToAll: true,
    nowISO: '',
    ...changes,
  });
const card = {
  gtin: ' 775 ',
  name: 'Gaseosa Inca 500 ml',
  brand: 'Inca',
  container: 'Botella',
  category: 'Refrescos',
  subcategory: 'Bebidas gasificadas',
  contentValue: 500,
  contentUnit: 'ML',
};

test('a card gets the category with the name of its subcategory, even if others fit too', () => {
  const categories = [
    category('Gaseosa Inca'),
    category('BEBIDAS-GASIFICADAS'),
    category('Bebidas gasificadas', false),
  ];
  expect(planProductFromMaster(card, { categories, definitions: [] })).toMatchObject({
    gtin: '775',
    categoryId: 'BEBIDAS-GASIFICADAS',
    ignored: ['Marca: Inca', 'Envase: Botella', 'Contenido: 500 ML'],
    looksLikePack: false,
  });
});

test('without such a category the line of business is proposed, or else the words of the card', () => {
  const plan = (changes: object) =>
    planProductFromMaster({ ...card, ...changes }, { categories: [category('Bazar')], definitions: [] });
  expect(plan({}).categoryToCreate).toEqual({ canon: 'bebidas', name: 'Bebidas' });
  expect(plan({ category: 'Varios', subcategory: 'Otros' }).categoryHint).toBe('Varios / Otros');
});

test('values go to the attributes that can hold them', () => {
  const marca = addAttributeValueToModel(define('marca', {}), 'v1', 'INCA', '');
  const envase = define('envase', {});
  const plan = (unitDomain: 'volume' | 'weight') =>
    planProductFromMaster(card, {
      categories: [],
      definitions: [marca, envase, define('contenido', { dataType: 'measure', unitDomain })],
    });
  expect(plan('volume')).toMatchObject({
    attributes: [
      { attributeId: 'marca', valueId: 'v1' },
      { attributeId: 'contenido', value: '500', unitCode: 'ml' },
    ],
    missingValues: [{ attributeId: 'envase', attributeName: 'envase', value: 'Botella' }],
    ignored: [],
  });
  expect(plan('weight').ignored).toEqual(['Contenido: 500 ML']);
});

test('a card that names its single unit is a pack, even if its name doesn’t say so', () => {
  const plan = planProductFromMaster({ ...card, baseGtin: '776', packSize: 12 }, { categories: [], definitions: [] });
  expect(plan.pack).toEqual({ unitCode: 'pack', size: 12 });
});
