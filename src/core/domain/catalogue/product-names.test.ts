import { expect, test } from 'vitest';
import { buildCategoryModel } from './categories';
import { composeProductName, DEFAULT_PRODUCT_NAME_TEMPLATE, resolveNameTemplate } from './product-names';

const attribute = (code: string, value: string, unitCode?: string) => ({ attributeId: code, code, value, unitCode });
const category = (categoryId: string, parentCategoryId?: string, nameTemplate?: string[]) =>
  buildCategoryModel({
    tenantId: 'shop',
    categoryId,
    code: categoryId,
    name: categoryId,
    parentCategoryId,
    nameTemplate,
    nowISO: '',
  });

test('a name is made of the attributes in the order of the template', () => {
  const attributes = [
    attribute('container', 'Paquete'),
    attribute('brand', ' Marca   A '),
    attribute('type', 'Galleta'),
    attribute('net_content', '120', 'g'),
    attribute('variant', ' '),
    attribute('category', 'Abarrotes'),
  ];
  expect(composeProductName(['category', ...DEFAULT_PRODUCT_NAME_TEMPLATE], { attributes })).toBe(
    'GALLETA MARCA A 120G PAQUETE',
  );
});

test('the nearest category above with a template decides; a circle of categories ends the search', () => {
  const categories = [
    category('bebidas', undefined, ['brand']),
    category('gaseosas', 'bebidas', []),
    category('a', 'b'),
    category('b', 'a'),
  ];
  const template = (categoryId?: string) => resolveNameTemplate(categoryId, categories, ['type']);
  expect(template('gaseosas')).toEqual(['brand']);
  expect([template('a'), template(undefined)]).toEqual([['type'], ['type']]);
});
