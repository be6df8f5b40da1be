import { beforeEach, expect, test } from 'vitest';
import { createTestShop, type TestShop } from '../../testing/shop';
import type { DefineAttribute, UpdateAttribute } from '../../types/attributes';
import { addAttributeValue, deactivateAttributeValue, defineAttribute, updateAttribute } from './attributes';
import { createProduct } from './products';

let shop: TestShop;
beforeEach(async () => {
  shop = await createTestShop();
});

const define = (changes: Partial<DefineAttribute> = {}) =>
  defineAttribute(shop, {
    ...shop.as('supervisor'),
    code: 'marca',
    name: 'Marca',
    dataType: 'list',
    appliesToAll: true,
    ...changes,
  });
const update = (attributeId: string, changes: Partial<UpdateAttribute>) =>
  updateAttribute(shop, { ...shop.as('supervisor'), attributeId, ...changes });
const addValue = (attributeId: string, value: string) =>
  addAttributeValue(shop, { ...shop.as('supervisor'), attributeId, value });
const use = (attributeId: string, value: { valueId?: string; value?: string; unitCode?: string }) =>
  createProduct(shop, {
    ...shop.as('supervisor'),
    name: 'Agua',
    baseUnitCode: 'unit',
    taxAffectation: 'gravado',
    salePrice: 1,
    attributes: [{ attributeId, ...value }],
  });

test('a code is stored in small letters and can be used only once', async () => {
  expect(await define({ code: ' Marca ' })).toMatchObject({ code: 'marca', values: [], required: false });
  await expect(define({ code: 'MARCA' })).rejects.toThrow('Ya existe un atributo con el código "marca".');
  await expect(define({ code: 'código' })).rejects.toThrow('en minúsculas, sin espacios ni tildes');
  await expect(define({ code: 'gas', appliesToAll: false, appliesToCategoryIds: ['none'] })).rejects.toThrow(
    'No se encontró la categoría "none".',
  );
});

test('a list grows without repeats, and a value that is switched off keeps its place', async () => {
  const { attributeId } = await define();
  const { values } = await addValue(attributeId, 'Pilsen');
  const valueId = values[0]?.valueId ?? '';
  const command = { ...shop.as('supervisor'), attributeId, valueId };
  expect((await deactivateAttributeValue(shop, command)).values).toEqual([{ valueId, value: 'Pilsen', active: false }]);
  await expect(deactivateAttributeValue(shop, command)).rejects.toThrow('Ese valor ya está inactivo.');
  await expect(addValue(attributeId, ' pilsen ')).rejects.toThrow('El valor "pilsen" ya existe.');
  await expect(use(attributeId, { valueId })).rejects.toThrow('no es una opción del atributo "marca"');
  const events = await shop.eventStore.listByAggregate(attributeId);
  expect(events.map(({ type, payload }) => [type, payload]).slice(1)).toMatchObject([
    ['AttributeValueAdded', { attributeId, valueId, value: 'Pilsen' }],
    ['AttributeValueDeactivated', { attributeId, valueId }],
  ]);
});

test('once products use an attribute, its code and type are fixed and it can only allow more units', async () => {
  const { attributeId } = await define({ code: 'contenido', dataType: 'measure', unitDomain: 'volume' });
  await use(attributeId, { value: '650.0', unitCode: 'ml' });
  await expect(update(attributeId, { dataType: 'text' })).rejects.toThrow('ya está en uso por productos');
  await expect(update(attributeId, { code: 'neto' })).rejects.toThrow('ya está en uso por productos');
  await expect(update(attributeId, { unitDomain: 'weight' })).rejects.toThrow('solo se puede ampliar a «cualquiera»');
  expect((await update(attributeId, { unitDomain: '' })).unitDomain).toBeUndefined();
  expect(await update(attributeId, { unitDomain: 'weight' })).toMatchObject({ unitDomain: 'weight' });
});

test('an unused list that becomes a text loses its values; the scope changes only if the command says so', async () => {
  const { attributeId } = await define();
  await addValue(attributeId, 'Inca');
  expect(await update(attributeId, { appliesToCategoryIds: ['none'] })).toMatchObject({ appliesToAll: true });
  expect(await update(attributeId, { dataType: 'text' })).toMatchObject({ values: [] });
});
