import { describe, expect, test } from 'vitest';
import type { ProductPresentation } from '../../types/products';
import {
  buildProductModel,
  deactivateProductModel,
  decimalesDelPrecio,
  formatoPrecio,
  type NewProduct,
  normalizePriceTiers,
  type ProductPatch,
  presentacionDelCodigo,
  tieneCodigo,
  updateProductModel,
} from './product-model';

const NOW = '2026-03-01T12:00:00.000Z';
const LATER = '2026-03-02T12:00:00.000Z';
const box: ProductPresentation = { unitCode: 'box', conversionFactor: 12, salePrice: 27, gtin: 'CAJA1' };

const build = (changes: Partial<NewProduct> = {}) =>
  buildProductModel({
    tenantId: 'shop',
    productId: 'p1',
    sku: 'a-1',
    name: 'Agua',
    baseUnitCode: 'unit',
    taxAffectation: 'gravado',
    salePrice: 2.5,
    nowISO: NOW,
    ...changes,
  });

describe('a new product', () => {
  test('starts with the base unit, its price and its extra codes', () => {
    const product = build({
      gtin: ' 775 ',
      extraGtins: ['AbC123', ' ', '775', 'abc123'],
      salePrice: 1.23456,
      presentations: [{ unitCode: ' sack ', conversionFactor: 12.345, salePrice: 20, gtin: ' ' }],
    });
    expect(product).toMatchObject({ sku: 'A-1', gtin: '775', active: true, returnable: true, trackingMode: 'none' });
    expect(product.presentations).toEqual([
      { unitCode: 'unit', conversionFactor: 1, salePrice: 1.2346, extraGtins: ['AbC123'] },
      { unitCode: 'sack', conversionFactor: 12.35, salePrice: 20 },
    ]);
  });

  test.each([
    [{ taxAffectation: 'exonerado', defaultTaxRate: 0.18 }, 'exonerado', 0],
    [{ taxAffectation: undefined, defaultTaxRate: 0.18 }, 'gravado', 0.18],
    [{ taxAffectation: undefined, defaultTaxRate: 0 }, 'inafecto', 0],
    [{ taxAffectation: undefined }, 'gravado', 0.18],
  ] as const)('taxed by %o is %s', (tax, taxAffectation, defaultTaxRate) => {
    expect(build(tax)).toMatchObject({ taxAffectation, defaultTaxRate });
  });

  test.each<[Partial<NewProduct>, string]>([
    [{ name: ' ' }, 'Falta Product name.'],
    [{ salePrice: 0 }, 'Sale price tiene que ser mayor a cero.'],
    [{ salePrice: Number.NaN }, 'Sale price tiene que ser mayor a cero.'],
    [{ standardCost: -1 }, 'El costo no puede ser negativo.'],
    [{ saleQuantityStep: 0 }, 'El paso de venta tiene que ser mayor a cero.'],
    [{ presentations: [box, box] }, 'Dos presentaciones no pueden usar la misma unidad.'],
    [{ presentations: [{ ...box, unitCode: 'unit' }] }, 'Dos presentaciones no pueden usar la misma unidad.'],
    [
      // One gram of a product counted in kilos would be stored as 0 and sell without moving stock.
      { presentations: [{ ...box, conversionFactor: 0.001 }] },
      'Presentation conversion factor tiene que ser mayor a cero.',
    ],
    [
      { presentations: [box], priceTiers: [{ unitCode: 'dozen', minBaseQuantity: 12, salePrice: 1 }] },
      'La escala de precio apunta a "dozen", que el producto no vende.',
    ],
  ])('%o is refused', (fault, message) => {
    expect(() => build(fault)).toThrow(message);
  });
});

describe('an update', () => {
  const tiers = [{ unitCode: 'box', minBaseQuantity: 24, salePrice: 26 }];
  const product = build({
    gtin: '775',
    extraGtins: ['776'],
    categoryId: 'bebidas',
    detractionRate: 0.1,
    presentations: [box],
    priceTiers: tiers,
  });
  const update = (patch: Omit<ProductPatch, 'nowISO'>) => updateProductModel(product, { ...patch, nowISO: LATER });

  test('keeps what it leaves out', () => {
    expect(update({})).toEqual({ ...product, updatedAt: LATER });
  });

  test('removes what it sends empty', () => {
    const changed = update({ gtin: '', categoryId: '', detractionRate: 0, priceTiers: [] });
    expect(changed.gtin ?? changed.categoryId ?? changed.detractionRate ?? changed.priceTiers).toBeUndefined();
  });

  test('drops an extra code that becomes the main one, and a presentation in the base unit', () => {
    const changed = update({ gtin: '776', salePrice: 3, presentations: [{ ...box, unitCode: 'unit' }, box] });
    expect(changed.presentations).toEqual([{ unitCode: 'unit', conversionFactor: 1, salePrice: 3 }, box]);
  });

  test('a tax rate alone doesn’t change the tax treatment', () => {
    expect(update({ defaultTaxRate: 0.1 })).toMatchObject({ defaultTaxRate: 0.1, taxAffectation: 'gravado' });
  });

  test('may not leave a volume price without its unit, nor touch an inactive product', () => {
    expect(() => update({ presentations: [] })).toThrow('La escala de precio apunta a "box"');
    expect(() => updateProductModel(deactivateProductModel(product, NOW), { name: '', nowISO: LATER })).toThrow(
      'No se edita un producto inactivo.',
    );
  });
});

test('volume prices are ordered by unit, the highest threshold first, and never repeat', () => {
  const tier = (unitCode: string, minBaseQuantity: number) => ({ unitCode, minBaseQuantity, salePrice: 1 });
  const ordered = normalizePriceTiers([tier('unit', 12), tier('unit', 24), tier('box', 120)]);
  expect(ordered).toEqual([tier('box', 120), tier('unit', 24), tier('unit', 12)]);
  expect(() => normalizePriceTiers([tier('unit', 12), tier('unit', 12)])).toThrow(
    'Escala repetida para "unit" desde 12.',
  );
});

test('a scanned code finds its presentation whatever its letter case', () => {
  const product = build({ gtin: '775', extraGtins: ['Extra1'], presentations: [box] });
  expect(['775', ' extra1 ', 'caja1', '999', ' '].map((code) => presentacionDelCodigo(product, code))).toEqual([
    0, 0, 1, -1, -1,
  ]);
  expect([' CAJA1', '', '999'].map((code) => tieneCodigo(product, code))).toEqual([true, false, false]);
});

test.each([
  [10, 2],
  [10.25, 2],
  [10.125, 3],
  [10.1234, 4],
  [0.0001, 4],
  [10.12345, 2],
  [0.00001, 2],
  [Number.NaN, 2],
])('%d shows %d decimals', (price, decimals) => {
  expect(decimalesDelPrecio(price)).toBe(decimals);
});

test('a missing price reads 0.00', () => expect(formatoPrecio()).toBe('0.00'));
