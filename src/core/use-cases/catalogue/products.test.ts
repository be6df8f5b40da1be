import { beforeEach, describe, expect, test } from 'vitest';
import { createTestShop, type TestShop } from '../../testing/shop';
import type { CatalogueUpdate, CreateProduct, UpdateProduct } from '../../types/products';
import type { StockMovementCommand } from '../../types/stock';
import { recordStockMovement } from '../stock/stock-movements';
import { addAttributeValue, deactivateAttribute, defineAttribute } from './attributes';
import { createCategory, deactivateCategory } from './categories';
import {
  activateProduct,
  createProduct,
  deactivateProduct,
  findProductBySku,
  listCatalogue,
  listProducts,
  updateProduct,
} from './products';

let shop: TestShop;
beforeEach(async () => {
  shop = await createTestShop({ config: { categoryCodeGeneration: 'auto' } });
});

const create = (changes: Partial<CreateProduct> = {}, role: 'cashier' | 'supervisor' = 'supervisor') =>
  createProduct(shop, {
    ...shop.as(role),
    name: 'Agua',
    baseUnitCode: 'unit',
    taxAffectation: 'gravado',
    salePrice: 2.5,
    ...changes,
  });
const update = (productId: string, changes: Partial<UpdateProduct>) =>
  updateProduct(shop, { ...shop.as('supervisor'), productId, ...changes });
const pending = async () => (await shop.adapters.syncOutboxStore.listPending(50)).map(({ type }) => type);

describe('creating a product', () => {
  test('stores it, logs it and sends it to the other terminals', async () => {
    const product = await create({ sku: ' ab-1 ', gtin: '775' });
    expect(await findProductBySku(shop, shop.tenantId, 'AB-1')).toEqual(JSON.parse(JSON.stringify(product)));
    const [event] = await shop.eventStore.listByAggregate(product.productId);
    expect(event).toMatchObject({
      type: 'ProductCreated',
      aggregateType: 'product',
      payload: { sku: 'AB-1', gtin: '775', baseUnitCode: 'unit', presentations: [{ salePrice: 2.5 }], attributes: [] },
    });
    expect(event?.payload).not.toHaveProperty('createdAt');
    expect(await pending()).toEqual(['ProductCreated']);
  });

  test('makes a SKU from the id, and a longer one if the short one is taken', async () => {
    const ids = ['lq3v9x2a-7k1m0pz4', 'event-1', 'lq3v9x2b-00000000', 'event-2'];
    shop.idGenerator = { nextId: () => ids.shift() ?? 'none-left' };
    expect([(await create()).sku, (await create()).sku]).toEqual(['P-LQ3V9X', 'P-LQ3V9X2B']);
  });

  test('refuses a SKU that another product has, even an inactive one', async () => {
    const { productId } = await create({ sku: 'AB-1' });
    await deactivateProduct(shop, { ...shop.as('supervisor'), productId });
    await expect(create({ sku: ' ab-1 ' })).rejects.toThrow('Ya existe un producto con el SKU "ab-1".');
  });

  test('needs a supervisor, or only a cashier if the shop only invoices', async () => {
    await expect(create({}, 'cashier')).rejects.toThrow('Se necesita un supervisor.');
    await shop.configure({ operationMode: 'invoicing_only' });
    const { productId } = await create({}, 'cashier');
    await expect(updateProduct(shop, { ...shop.as('cashier'), productId, name: 'Otra' })).rejects.toThrow(
      'Se necesita un supervisor.',
    );
  });

  test('leaves nothing behind when the queue to the other terminals fails', async () => {
    shop.syncQueue = { ...shop.syncQueue, enqueue: () => Promise.reject(new Error('disk full')) };
    await expect(create()).rejects.toThrow('disk full');
    expect(await listProducts(shop, shop.tenantId, true)).toEqual([]);
  });
});

describe('barcodes', () => {
  const taken = 'El código 775 ya es de «Agua». Un código de barras solo puede estar en un producto.';

  test('belong to one active product; those of an inactive one are free', async () => {
    const agua = await create({
      presentations: [{ unitCode: 'box', conversionFactor: 12, salePrice: 20, gtin: '775' }],
    });
    const soda = await create({ name: 'Soda' });
    await expect(create({ extraGtins: ['775'] })).rejects.toThrow(taken);
    await expect(update(soda.productId, { gtin: '775' })).rejects.toThrow(taken);
    await deactivateProduct(shop, { ...shop.as('supervisor'), productId: agua.productId });
    expect(await update(soda.productId, { gtin: '775' })).toMatchObject({ gtin: '775' });
    expect(await activateProduct(shop, { ...shop.as('supervisor'), productId: agua.productId })).toMatchObject({
      active: true,
    });
    // Both have the code now. Their prices can still be changed.
    expect(await update(soda.productId, { salePrice: 3 })).toMatchObject({ presentations: [{ salePrice: 3 }] });
  });
});

describe('a code finds one product and one unit of it', () => {
  const box = (gtin: string) => ({ unitCode: 'box', conversionFactor: 24, salePrice: 96, gtin });

  test.each<[string, Partial<CreateProduct>, string]>([
    [
      'the barcode of the bottle for its box',
      { gtin: '775', presentations: [box('775')] },
      'está en «Unidad» y en «Caja»',
    ],
    ['an extra one of the bottle', { extraGtins: ['A7'], presentations: [box('a7')] }, 'está en «Unidad» y en «Caja»'],
    ["another product's SKU as barcode", { gtin: 'ag-1' }, 'El código ag-1 ya es el SKU de «Agua»'],
    ["another product's barcode as SKU", { sku: '7751' }, 'El código 7751 ya es de «Agua»'],
    ['the same in another letter case', { presentations: [box('box-1')] }, 'El código box-1 ya es de «Agua»'],
  ])('refuses %s', async (_, fields, refusal) => {
    await create({ sku: 'AG-1', gtin: '7751', presentations: [box('BOX-1')] });
    await expect(create({ name: 'Soda', ...fields })).rejects.toThrow(refusal);
    const { productId } = await create({ name: 'Soda' });
    await expect(update(productId, fields)).rejects.toThrow(refusal);
  });

  test('a SKU may be the product’s own barcode, and a code can move from one unit to another', async () => {
    const { productId } = await create({ sku: '775', gtin: '775' });
    expect(await update(productId, { gtin: '', presentations: [box('775')] })).toMatchObject({ sku: '775' });
  });

  test('a product that already shares a code can still be edited', async () => {
    const { productId } = await create({ presentations: [box('')] });
    const stored = await shop.readModelStore.getProductById(productId);
    if (stored)
      await shop.readModelStore.saveProduct({
        ...stored,
        gtin: '775',
        presentations: [stored.presentations[0], box('775')],
      });
    await create({ name: 'Soda', sku: 'SODA' });
    const prices = { salePrice: 5, presentations: [{ ...box('775'), salePrice: 100 }] };
    expect(await update(productId, prices)).toMatchObject({
      gtin: '775',
      presentations: [{ salePrice: 5 }, { salePrice: 100 }],
    });
  });
});

test('a product gets serials once no stock without them is left', async () => {
  const { productId } = await create({ name: 'Celular' });
  const move = (movement: Pick<StockMovementCommand, 'type' | 'quantity' | 'serialNumbers'>) =>
    recordStockMovement(shop, {
      ...shop.as('supervisor'),
      productId,
      locationId: 'tienda',
      sourceType: 'manual_adjustment',
      sourceId: 'by-hand',
      ...movement,
    });
  await move({ type: 'in', quantity: 2 });
  await expect(update(productId, { trackingMode: 'serial' })).rejects.toThrow(
    '«Celular» tiene 2 unidades en stock sin número de serie. Primero dales salida;',
  );
  await move({ type: 'out', quantity: 2 });
  await update(productId, { trackingMode: 'serial' });
  await move({ type: 'in', quantity: 2, serialNumbers: ['S1', 'S2'] });
  expect(await update(productId, { salePrice: 900 })).toMatchObject({ trackingMode: 'serial' });
});

describe('category and attributes', () => {
  const define = (code: string, changes = {}) =>
    defineAttribute(shop, {
      ...shop.as('supervisor'),
      code,
      name: code,
      dataType: 'text',
      appliesToAll: true,
      ...changes,
    });

  test('an inactive or foreign category is refused', async () => {
    const { categoryId } = await createCategory(shop, { ...shop.as('supervisor'), name: 'Bebidas' });
    await deactivateCategory(shop, { ...shop.as('supervisor'), categoryId });
    await expect(create({ categoryId })).rejects.toThrow('No se le asigna una categoría inactiva a un producto.');
    await expect(create({ categoryId: 'none' })).rejects.toThrow('No se encontró la categoría.');
  });

  test('without category only the attributes for all products remain', async () => {
    const { categoryId } = await createCategory(shop, { ...shop.as('supervisor'), name: 'Bebidas' });
    const gas = await define('gas', { appliesToAll: false, appliesToCategoryIds: [categoryId] });
    const attributes = [{ attributeId: gas.attributeId, value: 'Con gas' }];
    const { productId } = await create({ categoryId, attributes });
    await expect(update(productId, { categoryId: '', attributes })).rejects.toThrow('no existe o no aplica');
    const changed = await update(productId, { categoryId: '', attributes: [] });
    expect(changed).toMatchObject({ attributes: [] });
    expect(changed.categoryId).toBeUndefined();
  });

  test('the value of an attribute that is switched off survives an update, sent or not', async () => {
    const brand = await define('marca', { dataType: 'list' });
    const { values } = await addAttributeValue(shop, {
      ...shop.as('supervisor'),
      attributeId: brand.attributeId,
      value: 'Inca',
    });
    const { attributeId } = brand;
    const sent = [{ attributeId, valueId: values[0]?.valueId }];
    const { productId, attributes } = await create({ attributes: sent });
    await deactivateAttribute(shop, { ...shop.as('supervisor'), attributeId });
    expect((await update(productId, { attributes: [] })).attributes).toEqual(attributes);
    expect((await update(productId, { attributes: sent })).attributes).toEqual(attributes);
  });
});

describe('the catalogue that every till keeps', () => {
  const read = (since?: number) => listCatalogue(shop, shop.tenantId, since);
  const namesOf = ({ products }: CatalogueUpdate) => products.map(({ name }) => name);

  test('tells only the products that changed since an earlier answer', async () => {
    const { productId } = await create();
    await create({ name: 'Soda' });
    const all = await read();
    expect([all.complete, namesOf(all)]).toEqual([true, ['Agua', 'Soda']]);
    expect(await read(all.revision)).toEqual({ revision: all.revision, complete: false, products: [] });

    await update(productId, { salePrice: 3 });
    await deactivateProduct(shop, { ...shop.as('supervisor'), productId });
    await expect(create({ name: ' ' })).rejects.toThrow('Falta Product name.');
    const changes = await read(all.revision);
    expect(changes).toMatchObject({ complete: false, products: [{ productId, active: false }] });
    // Another company in the same file gets nothing of this.
    expect((await listCatalogue(shop, 'other', all.revision)).products).toEqual([]);
    // A revision of another run of the program
    expect((await read(changes.revision + 100)).complete).toBe(true);
  });

  test('waits for the running command and never shows changes that are rolled back', async () => {
    const { productId } = await create();
    const { revision } = await read();
    const command = shop.transactionManager.runInTransaction(async () => {
      await update(productId, { name: 'Vino' });
      await new Promise((resolve) => setTimeout(resolve, 5));
      throw new Error('refused');
    });
    const during = read(revision);
    await expect(command).rejects.toThrow('refused');
    expect(namesOf(await during)).toEqual(['Agua']);
  });

  test('is read whole once a company was erased', async () => {
    await create();
    const { revision } = await read();
    await shop.adapters.eraseCompany(shop.tenantId);
    expect(await read(revision)).toMatchObject({ complete: true, products: [] });
  });
});
