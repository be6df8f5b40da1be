import { expect, test } from 'vitest';
import type { AttributeDefinitionReadModel, ProductAttributeInput } from '../../types/attributes';
import {
  addAttributeValueToModel,
  buildAttributeDefinitionModel,
  buildProductAttributeAssignments,
  resolveApplicableAttributes,
} from './attributes';
import { buildCategoryModel } from './categories';

const define = (code: string, changes: Partial<AttributeDefinitionReadModel>): AttributeDefinitionReadModel =>
  buildAttributeDefinitionModel({
    tenantId: 'shop',
    attributeId: code,
    code,
    name: code,
    dataType: 'text',
    appliesToAll: true,
    nowISO: '',
    ...changes,
  });

const brand = addAttributeValueToModel(define('brand', { dataType: 'list' }), 'v1', 'Inca', '');
const volume = define('volume', { dataType: 'measure', unitDomain: 'volume' });
const content = define('content', { dataType: 'measure' });
const degrees = define('degrees', { dataType: 'number' });
const origin = define('origin', { required: true });
const definitions = [brand, volume, content, degrees, origin];
const assign = (...inputs: ProductAttributeInput[]) => buildProductAttributeAssignments(definitions, inputs);
const fromPeru = { attributeId: 'origin', value: ' Perú ' };

test('values are kept in their shortest form', () => {
  const assigned = assign(
    fromPeru,
    { attributeId: 'brand', valueId: 'v1' },
    { attributeId: 'volume', value: '650.0', unitCode: 'ml' },
    { attributeId: 'degrees', value: ' 1.50 ' },
  );
  expect(assigned.map(({ value, unitCode, valueId }) => [value, unitCode ?? valueId])).toEqual([
    ['Perú', undefined],
    ['Inca', 'v1'],
    ['650', 'ml'],
    ['1.5', undefined],
  ]);
  expect(assign(fromPeru, { attributeId: 'content', value: '1', unitCode: 'kg' })).toHaveLength(2);
});

test.each<[ProductAttributeInput, string]>([
  [{ attributeId: 'other' }, 'El atributo "other" no existe o no aplica a la categoría de este producto.'],
  [{ attributeId: 'brand' }, 'El atributo "brand" necesita que elijas un valor de su lista.'],
  [{ attributeId: 'volume', value: '1', unitCode: 'kg' }, '"volume" solo admite unidades de Volumen, y "kg" no lo es.'],
  [{ attributeId: 'volume', value: '1', unitCode: 'ML' }, 'La unidad "ML" no está en el catálogo de unidades.'],
  [{ attributeId: 'degrees', value: '1,5' }, 'El atributo "degrees" necesita un número.'],
  [{ attributeId: 'degrees', value: '1e999' }, 'El atributo "degrees" necesita un número.'],
  [{ attributeId: 'degrees', value: '5' }, 'Este producto necesita el atributo "origin".'],
])('%o is refused', (input, message) => {
  expect(() => assign(input)).toThrow(message);
});

test('an attribute may be given once', () => {
  expect(() => assign(fromPeru, fromPeru)).toThrow('El atributo "origin" está asignado dos veces.');
});

test('an attribute of a category applies to all its subcategories', () => {
  const category = (categoryId: string, parentCategoryId?: string) =>
    buildCategoryModel({
      tenantId: 'shop',
      categoryId,
      code: categoryId,
      name: categoryId,
      parentCategoryId,
      nowISO: '',
    });
  const categories = [category('bebidas'), category('gaseosas', 'bebidas'), category('colas', 'gaseosas')];
  const gas = define('gas', { appliesToAll: false, appliesToCategoryIds: ['bebidas'] });
  const applicable = (categoryId?: string) => resolveApplicableAttributes(categoryId, [gas, origin], categories);
  expect(applicable('colas')).toEqual([gas, origin]);
  expect(applicable()).toEqual([origin]);
});
