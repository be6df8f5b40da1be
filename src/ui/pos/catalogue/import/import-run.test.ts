import { describe, expect, it } from 'vitest';
import { planImport } from '../../../../core/domain/catalogue/import-planning';
import { buildProductModel, updateProductModel } from '../../../../core/domain/catalogue/product-model';
import { aCategory, anAttribute } from '../../../../core/testing/records';
import type { CategoryReadModel } from '../../../../core/types/categories';
import type { PlanContext, RawRow } from '../../../../core/types/product-import';
import type { ProductReadModel } from '../../../../core/types/products';
import { openTestWindow } from '../../../stores/testing';
import { categoryCode } from './category-codes';
import { countRows, keyOfNewValue, mayImport, rowNotes, tallyRows, valueKey } from './import-rows';
import { importProducts } from './import-run';
import { templateRows } from './import-template';
import { changesOfRow } from './merged-product';

const beer: ProductReadModel = buildProductModel({
  tenantId: 't',
  productId: 'beer',
  sku: 'BEER',
  name: 'Cerveza',
  categoryId: 'drinks',
  gtin: '775001',
  baseUnitCode: 'unit',
  salePrice: 4.5,
  standardCost: 3,
  defaultTaxRate: 0.18,
  presentations: [{ unitCode: 'box', conversionFactor: 12, salePrice: 50, gtin: '775012' }],
  priceTiers: [{ unitCode: 'box', minBaseQuantity: 48, salePrice: 48 }],
  attributes: [
    { attributeId: 'brand', code: 'brand', value: 'Andina' },
    { attributeId: 'flavour', code: 'flavour', value: 'Negra' },
    { attributeId: 'grade', code: 'grade', value: '5' },
  ],
  nowISO: '',
});

function plan(records: RawRow[], context: Partial<PlanContext> = {}) {
  const full: PlanContext = {
    attributeDefs: [
      anAttribute('brand'),
      anAttribute('flavour'),
      anAttribute('grade', { appliesToAll: false, appliesToCategoryIds: ['drinks'] }),
    ],
    categories: [aCategory('drinks', { name: 'Bebidas' }), aCategory('sweets', { name: 'Dulces' })],
    existingBySku: new Map([['BEER', { ...beer, salePrice: 4.5 }]]),
    updateExisting: true,
    costsIncludeIgv: false,
    igvCredit: true,
    nameTemplate: [],
    ...context,
  };
  const titles = [...new Set(records.flatMap((record) => Object.keys(record)))];
  const planned = planImport({ records, titles }, full);
  return { plan: { ...planned, tallies: tallyRows(planned.rows) }, context: full };
}

/** The product after the import of these rows. */
function imported(records: RawRow[], before = beer) {
  const existingBySku = new Map([['BEER', { ...before, salePrice: 4.5 }]]);
  const { plan: planned, context } = plan(records, { existingBySku });
  const [row] = planned.rows;
  if (!row) throw new Error('no rows');
  expect(planned.rows.flatMap(({ errors }) => errors)).toEqual([]);
  return changesOfRow(row, before, context).reduce((product, { attributes, ...changes }) => {
    const assigned = attributes?.map(({ attributeId, value = '' }) => ({ attributeId, code: attributeId, value }));
    return updateProductModel(product, { ...changes, attributes: assigned, nowISO: '' });
  }, before);
}

describe('a row for a product that exists', () => {
  it('changes what it brings and nothing else', () => {
    expect(imported([{ SKU: 'BEER', Precio: 5 }])).toEqual({
      ...beer,
      presentations: [{ ...beer.presentations[0], salePrice: 5 }, beer.presentations[1]],
    });
  });

  it.each<[RawRow, number]>([
    [{ SKU: 'BEER', Nombre: 'Cerveza', Precio: 4.5, Costo: 3, IGV: 18, GTIN: '775001', brand: 'Andina' }, 0],
    [{ SKU: 'BEER', brand: 'Costera' }, 1],
    [{ SKU: 'BEER', GTIN: '775001; 775002' }, 1],
  ])('is written only if it says something new (%o)', (record, writes) => {
    const { plan: planned, context } = plan([record]);
    expect(planned.rows.map((row) => changesOfRow(row, beer, context).length)).toEqual([writes]);
  });

  it('keeps the other attributes, except those that the new category lacks', () => {
    const values = (product: ProductReadModel) => product.attributes.map(({ code, value }) => [code, value]);
    expect(values(imported([{ SKU: 'BEER', brand: 'Costera' }]))).toEqual([
      ['flavour', 'Negra'],
      ['grade', '5'],
      ['brand', 'Costera'],
    ]);
    expect(values(imported([{ SKU: 'BEER', brand: 'Costera', Categoría: 'Dulces' }]))).toEqual([
      ['flavour', 'Negra'],
      ['brand', 'Costera'],
    ]);
  });

  it('adds units and volume prices beside the stored ones, which keep their barcodes', () => {
    const product = imported([
      { SKU: 'BEER' },
      { SKU: 'BEER', Unidad: 'caja', Factor: 12, Precio: 52 },
      { SKU: 'BEER', Unidad: 'saco', Factor: 24, Precio: 90 },
      { SKU: 'BEER', Unidad: 'caja', Desde: 10, Precio: 45 },
    ]);
    expect(product.presentations.slice(1)).toEqual([
      { unitCode: 'box', conversionFactor: 12, salePrice: 52, gtin: '775012' },
      { unitCode: 'sack', conversionFactor: 24, salePrice: 90 },
    ]);
    expect(product.priceTiers?.map(({ minBaseQuantity, salePrice }) => [minBaseQuantity, salePrice])).toEqual([
      [120, 45],
      [48, 48],
    ]);
  });

  it.each([
    ['gravado', '0', 'inafecto', 0],
    ['gravado', '18%', 'gravado', 0.18],
    ['gravado', 'Exonerado', 'exonerado', 0],
    ['inafecto', 'EXONERADA (0%)', 'exonerado', 0],
    ['exonerado', 'Inafecto', 'inafecto', 0],
    ['exonerado', 'No', 'exonerado', 0],
    ['exonerado', 'Gravado', 'gravado', 0.18],
  ] as const)('of a %s product with an IGV of %s makes it %s', (before, IGV, taxAffectation, defaultTaxRate) => {
    const product = updateProductModel(beer, { taxAffectation: before, nowISO: '' });
    expect(imported([{ SKU: 'BEER', IGV }], product)).toMatchObject({ taxAffectation, defaultTaxRate });
  });
});

describe('a plan', () => {
  const brand = anAttribute('brand', { dataType: 'list' });

  it('asks for one approval of a value, however it is spelt', () => {
    const records = ['Café', 'CAFE', 'Té'].map((value, at) => ({ Nombre: `Bebida ${at}`, Precio: 1, brand: value }));
    const { plan: planned } = plan(records, { attributeDefs: [brand] });
    const [coffee = ''] = planned.newValues.map(keyOfNewValue);
    expect(planned.newValues).toHaveLength(2);
    const approved = new Set([coffee]);
    expect(planned.rows.map((row) => mayImport(row, approved))).toEqual([true, true, false]);
    expect(countRows(planned.tallies, approved)).toEqual({ create: 2, update: 0, skip: 0, refused: 1, products: 2 });
    expect(planned.rows.map((row) => rowNotes(row, approved))).toEqual(['', '', 'Valor nuevo sin aprobar: Té']);
  });

  it('counts what is left out as refused too', () => {
    const { plan: planned } = plan([{ SKU: 'BEER', Precio: 5 }], { updateExisting: false });
    expect(countRows(planned.tallies, new Set())).toEqual({ create: 0, update: 0, skip: 1, refused: 1, products: 0 });
  });

  it('knows every title of the template', () => {
    const [titles = [], ...examples] = templateRows([brand]);
    const records = examples.map((cells) => Object.fromEntries(cells.map((cell, at) => [String(titles[at]), cell])));
    const { plan: planned } = plan(records, { attributeDefs: [brand] });
    expect(planned.headerMap.unknown).toEqual([]);
    expect(planned.rows.flatMap(({ errors }) => errors)).toEqual([]);
  });
});

describe('an import', async () => {
  const categories = [aCategory('dairy', { name: 'LACTEOS' })];
  const brand = anAttribute('brand', { dataType: 'list' });
  const created: unknown[] = [];
  const names = new Set<string>();
  const refuseBad = (payload: unknown) => {
    const { name } = payload as { name: string };
    if (name.startsWith('Malo')) throw new Error('no se puede');
    names.add(name);
    created.push(payload);
  };
  const { pos, push } = await openTestWindow({
    listCategories: () => categories,
    createCategory(payload) {
      refuseBad(payload);
      const { name, parentCategoryId } = payload as CategoryReadModel;
      const made = aCategory(name, { parentCategoryId });
      categories.push(made);
      return made;
    },
    addAttributeValue(payload) {
      const { value } = payload as { value: string };
      if (value === 'Retirada' || brand.values.some((known) => known.value === value)) throw new Error('ya existe');
      brand.values.push({ valueId: value, value, active: true });
      return brand;
    },
    createProduct(payload) {
      if (pos.currentRole === 'cashier') throw new Error('No tienes permiso');
      refuseBad(payload);
      return beer;
    },
    listSites: () => [],
  });
  const run = (records: RawRow[], ...approved: string[]) =>
    importProducts(
      pos,
      new Set(approved.map((value) => valueKey(brand, value))),
      async () => plan(records, { categories: [...categories], attributeDefs: [structuredClone(brand)] }),
      () => undefined,
    );

  it('finds the parent of a new category whatever its accents, and tells which rows failed', async () => {
    const outcome = await run([
      { Nombre: 'Queso', Precio: 9, Categoría: 'Lácteos', Subcategoría: 'Quesos', 'Capacidad tienda': 4 },
      { Nombre: 'Malo', Precio: 9 },
      { Nombre: 'Arroz', Precio: 4.2, Unidad: 'kg', IGV: 'Exonerado' },
      { Nombre: 'Cerámica', Precio: 32.9, Unidad: 'M²' },
      { Nombre: 'Pan', Precio: '2 x 1' },
    ]);
    expect(created[0]).toEqual({ code: 'L-CTEOS-QUES', name: 'Quesos', parentCategoryId: 'dairy' });
    expect(created.slice(1)).toMatchObject([
      { name: 'Queso', saleQuantityStep: 1 },
      { name: 'Arroz', saleQuantityStep: 0.01, taxAffectation: 'exonerado' },
      { name: 'Cerámica', saleQuantityStep: 0.01, baseUnitCode: 'm2' },
    ]);
    expect(outcome).toEqual({
      created: 3,
      updated: 0,
      failed: [
        { rowNumber: 2, sku: '', name: 'Malo', text: 'no se puede' },
        { rowNumber: 5, sku: '', name: 'Pan', text: 'Precio inválido: "2 x 1" (escribe solo el número, en soles)' },
      ],
      note: 'la Capacidad tienda no se guardó: ningún local tiene la reposición de tienda encendida.',
    });
  });

  it('waits while somebody is at the till who may not change the catalogue', async () => {
    await push({ currentRole: 'cashier' });
    const running = run([{ Nombre: 'Paciente', Precio: 9 }]);
    await push({ currentRole: 'cashier' });
    expect(names.has('Paciente')).toBe(false);
    await push({ currentRole: 'supervisor' });
    expect(await running).toMatchObject({ created: 1, failed: [] });
  });

  it('touches no product when a category is missing', async () => {
    const records = [1, 2, 3, 4].map((n) => ({ Nombre: `Bueno ${n}`, Precio: 9, Categoría: `Malo ${n}` }));
    await expect(run(records)).rejects.toThrow(
      'No se pudieron crear 4 categoría(s), así que no se importó nada: Malo 1: no se puede · Malo 2: no se puede · Malo 3: no se puede y 1 más',
    );
    expect(names.has('Bueno 1')).toBe(false);
  });

  it('goes on where a try was stopped, with no category made twice', async () => {
    const records = ['Nueva', 'Retirada'].map((value) => ({
      Nombre: `De ${value}`,
      Precio: 9,
      Categoría: 'Té',
      brand: value,
    }));
    await expect(run(records, 'Nueva', 'Retirada')).rejects.toThrow('brand: Retirada — ya existe');
    expect(await run(records, 'Nueva')).toMatchObject({ created: 1, failed: [{ name: 'De Retirada' }] });
    expect(categories.filter(({ name }) => name === 'Té')).toHaveLength(1);
  });

  it('gives each category a code of its own', () => {
    const taken = new Set(['QUESOS']);
    expect(categoryCode('Quesos', undefined, taken)).toBe('QUESOS-2');
    expect(categoryCode('Otros', 'Vinos', taken)).toBe('VINOS-OTROS');
    expect(categoryCode('Otros', 'Rones', taken)).toBe('RONES-OTROS');
    expect(categoryCode('¿?', undefined, taken)).toBe('CAT');
  });
});
