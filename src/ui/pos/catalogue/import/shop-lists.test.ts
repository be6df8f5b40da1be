import { utils, write } from '@e965/xlsx';
import { describe, expect, it } from 'vitest';
import { planImport } from '../../../../core/domain/catalogue/import-planning';
import type { ExistingProduct, ImportPlan, PlanContext } from '../../../../core/types/product-import';
import { passedOver, refusalOf } from './import-rows';
import { readProductSheet } from './sheet-reading';

/*
 * Lists as shops get them from suppliers and from other programs, cut down to the rows that differ. At the end of each row
 * stands what must come of it: its price and unit, or a part of the reason why it stays out.
 */

type Row = (string | number | null)[];
type Products = Record<string, ExistingProduct>;

async function planOf(sheets: Record<string, Row[]>, products: Products = {}) {
  const book = utils.book_new();
  for (const [name, rows] of Object.entries(sheets)) utils.book_append_sheet(book, utils.aoa_to_sheet(rows), name);
  const sheet = await readProductSheet(new Uint8Array(write(book, { type: 'array', bookType: 'xlsx' })));
  const context: PlanContext = {
    attributeDefs: [],
    categories: [],
    existingBySku: new Map(Object.entries(products)),
    updateExisting: true,
    costsIncludeIgv: false,
    igvCredit: true,
    nameTemplate: [],
  };
  return { sheet, plan: planImport(sheet.records, sheet.titles, context) };
}

async function check(titles: string[], rows: Row[], products?: Products): Promise<ImportPlan> {
  const { plan } = await planOf({ Lista: [titles, ...rows.map((row) => row.slice(0, -1))] }, products);
  const expected = rows.map((row) => String(row.at(-1)));
  const results = plan.rows.map((row, at) => {
    const refusal = refusalOf(row, new Set());
    const reason = expected[at] ?? '';
    return refusal.includes(reason) ? reason : refusal || `${row.salePrice} ${row.baseUnitCode}`;
  });
  expect(results).toEqual(expected);
  return plan;
}

const product = (name: string, more: Partial<ExistingProduct> = {}): ExistingProduct => ({
  productId: name,
  name,
  salePrice: 5,
  standardCost: 3,
  defaultTaxRate: 0.18,
  baseUnitCode: 'unit',
  ...more,
});

describe('a list', () => {
  it('of a supermarket has words and signs around its prices', () =>
    check(
      ['Código', 'Descripción', 'Unidad', 'Precio'],
      [
        ['1', 'Arroz costeño', 'KGS', 'S/ 4.50', '4.5 kg'],
        ['2', 'Aceite', 'Lt', 'Precio: 9.90 c/u', '9.9 l'],
        ['3', 'Refrigeradora', 'UND', 'S/ 1 234.50', '1234.5 unit'],
        ['4', 'Televisor', 'UNID.', '1.234,50', '1234.5 unit'],
        ['5', 'Atún', 'Cajas', '90*', '90 box'],
        ['6', 'Leche', 'UND', 'S/ 4.50 (pack 6)', 'Precio inválido'],
        ['7', 'Yogur', 'UND', '2 x 5.00', 'Precio inválido'],
        ['8', 'Queso', 'Kg.', 's/ 29\ns/ 35', 'Precio inválido'],
      ],
    ));

  it('of a pharmacy has many products of one name, which their barcodes tell apart', () =>
    check(
      ['Producto', 'Código de barras', 'Precio'],
      [
        ['Paracetamol 500 mg', 7750000000017, 1.2, '1.2 unit'],
        ['Paracetamol 500 mg', 7750000000024, 1.5, '1.5 unit'],
        ['Paracetamol 500 mg', 7750000000017, 1.8, '"Paracetamol 500 mg" ya está en la fila 1'],
        ['Alcohol', null, 6, '6 unit'],
        ['ALCOHOL', null, 7, '"ALCOHOL" ya está en la fila 4'],
      ],
    ));

  it('of a hardware shop adds boxes and volume prices, but not to a row that stays out', () =>
    check(
      ['Artículo', 'Unidad', 'Factor', 'Desde', 'Precio'],
      [
        ['Cerámica', 'm2', null, null, '32.90 x m2', '32.9 m2'],
        ['Clavo', 'Kilo', null, null, 8, '8 kg'],
        [null, 'Cajas', 20, null, 150, '150 box'],
        [null, 'caja', null, 5, 140, '140 box'],
        ['Clavo', 'Kilo', null, null, 9, 'Fila repetida para "Clavo"'],
        [null, 'Caja', 25, null, 190, 'Se suma a la fila 5, que no se importa'],
        ['Tuerca', 'und', null, null, 1, 'Presentación de la fila 8 inválida'],
        ['Tuerca', 'caja', '10 x 12', null, 90, 'Factor inválido: "10 x 12"'],
      ],
    ));

  it('of car parts may have no price: costs come in, and it says which columns nobody reads', async () => {
    const plan = await check(
      ['Código', 'Descripción', 'Precio sugerido', 'Costo', 'Ubicación'],
      [
        ['P1', 'Perno', 4, 2, 'A1', '0 unit'],
        ['P2', 'Filtro', 9, 5, 'A2', 'El archivo no tiene columna de precio'],
      ],
      { P1: product('Perno') },
    );
    expect(passedOver(plan)).toEqual(['Precio sugerido', 'Ubicación']);
    expect(plan.rows[0]?.patch).toEqual({ name: 'Perno', standardCost: 2 });
  });

  it('of the state may stand behind an empty sheet and a cover', async () => {
    const { sheet, plan } = await planOf({
      Hoja1: [],
      Portada: [['LISTA DE PRECIOS'], ['Del 1 al 31 de marzo']],
      Vigente: [
        ['Productos', 'Precio'],
        ['Balón de gas', '45,50'],
      ],
      Anterior: [
        ['Productos', 'Precio'],
        ['Balón de gas', 40],
      ],
    });
    expect([sheet.name, sheet.otherSheets]).toEqual(['Vigente', ['Portada', 'Anterior']]);
    expect(plan.rows).toMatchObject([{ name: 'Balón de gas', salePrice: 45.5, errors: [] }]);
  });

  it('of a bodega begins with its name and address, and has a price for each kind of customer', async () => {
    const { sheet, plan } = await planOf({
      Precios: [
        ['BODEGA DOÑA ROSA', null, null, 'RUC 10456789012'],
        ['Jr. Unión 123, Huancayo'],
        [],
        ['Actualizado', '12/03/2026'],
        [
          'SKU / Código',
          'Descripción del producto',
          'Precio unitario',
          'Precio mayorista',
          'P.V.P.',
          'Costo de compra',
        ],
        ['R1', 'Arroz costeño', 'S/ 4.20', 'S/ 4.00', 'S/ 4.50', 'S/ 3.80'],
        ['F1', 'Refrigeradora', 'S/ 1,250', 'S/ 1,200', 'S/ 1,299', 'S/ 1,050'],
      ],
      Proveedores: [['Distribuidora Andina', '987654321']],
      Hoja3: [],
    });
    expect([sheet.name, sheet.otherSheets]).toEqual([undefined, ['Proveedores']]);
    expect(passedOver(plan)).toEqual(['Precio unitario', 'Precio mayorista']);
    expect(plan.rows).toMatchObject([
      { rowNumber: 1, sku: 'R1', name: 'Arroz costeño', salePrice: 4.5, costTyped: 3.8, errors: [] },
      { rowNumber: 2, sku: 'F1', name: 'Refrigeradora', salePrice: 1299, costTyped: 1050, errors: [] },
    ]);
  });

  it('whose first row has titles is read from there, whatever stands below', async () => {
    const { plan } = await planOf(
      {
        Lista: [
          ['SKU', 'Costo'],
          ['P1', 2],
        ],
        Otra: [
          ['Producto', 'Precio'],
          ['Perno', 4],
        ],
      },
      { P1: product('Perno') },
    );
    expect(plan.rows).toMatchObject([{ sku: 'P1', patch: { standardCost: 2 } }]);
  });

  it('without SKUs that comes in again, corrected, doubles nothing', async () => {
    const { rows } = await check(
      ['Nombre', 'EAN', 'Unidad', 'Precio'],
      [
        ['Cerveza', '7751', 'Unidad', 6, '6 und'],
        ['Cerveza', '7752', 'Unidad', 7, '7 unit'],
        ['Malta dorada', '7750000000031', null, 4, '4 unit'],
        ['Soda', null, null, 6, 'Ya existe un producto llamado "Soda": para actualizarlo escribe su SKU (SODA)'],
        // The barcode of its box.
        ['Gaseosa', '7759', null, 50, 'escribe su SKU (COLA)'],
        ['Vino', '7754', null, 30, 'escribe su SKU (WINE)'],
        ['Martillo', 'S/C', null, 4, '4 unit'],
        ['Retirado', null, null, 2, '2 unit'],
      ],
      {
        BEER: product('Cerveza', { gtin: '7750', extraGtins: ['7751'], baseUnitCode: 'und' }),
        MALT: product('Malta', { gtin: '7750000000031' }),
        SODA: product('Soda', { gtin: '7753' }),
        COLA: product('Gaseosa', { gtin: '7758', otherUnits: ['box'], otherGtins: ['7759'] }),
        WINE: product('Vino'),
        NAIL: product('Clavo', { gtin: 'S/C' }),
        GONE: product('Retirado', { active: false }),
      },
    );
    expect(rows.flatMap(({ sku, patch }) => (patch ? [[sku, patch]] : []))).toEqual([
      ['BEER', { name: 'Cerveza', salePrice: 6 }],
      ['MALT', { name: 'Malta dorada', salePrice: 4 }],
    ]);
  });

  const isBox = 'es una presentación de este producto: ponla con su Factor';
  it.each([
    ['Caja', isBox],
    ['CAJAS', isBox],
    ['Caja x 12', isBox],
    ['Docena', isBox],
    ['Six pack', isBox],
    ['BOLSA', '6 unit'],
    ['Botella', '6 unit'],
    ['PZA', '6 unit'],
    ['Unid.', '6 unit'],
  ])('prices a bottle by the bottle, not by "%s"', async (unit, result) => {
    await check(['SKU', 'Unidad', 'Precio'], [['WINE', unit, 6, result]], { WINE: product('Vino') });
  });

  it('means the units that a product has already, however they are spelt', async () => {
    const { rows } = await check(
      ['SKU', 'Unidad', 'Factor', 'Precio'],
      [
        ['BEER', 'Unidad', null, 5, '5 und'],
        ['BEER', 'Caja', 12, 55, '55 cajas'],
      ],
      { BEER: product('Cerveza', { baseUnitCode: 'und', otherUnits: ['cajas'] }) },
    );
    expect(rows[0]?.presentations).toMatchObject([{ unitCode: 'cajas', conversionFactor: 12 }]);
  });
});
