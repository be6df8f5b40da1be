import { describe, expect, it } from 'vitest';
import { adjustmentPreview, adjustmentText, priceListFields, suggestedCode, withAgreedPrice } from './price-list-form';

describe('the form of a price list', () => {
  it.each([
    ['Mayorista', 'MAYORIST'],
    ['Señor Pérez', 'SEORPREZ'],
  ])('suggests a code for %s', (name, code) => expect(suggestedCode(name)).toBe(code));

  it.each([
    [-10, '-10 %', 'Descuento: un producto de S/ 100 se cobra S/ 90.00.'],
    [12.5, '+12.5 %', 'Recargo: un producto de S/ 100 se cobra S/ 112.50.'],
    [0, 'sin cambio', 'Sin cambio: esta lista cobra el precio de catálogo (útil si solo quieres precios pactados).'],
  ])('tells what an adjustment of %d does', (pct, text, preview) => {
    expect(adjustmentText(pct)).toBe(text);
    expect(adjustmentPreview(pct, 'S/')).toBe(preview);
  });

  it('saves an empty adjustment as 0', () => {
    expect(priceListFields({ code: ' MAY ', name: ' Mayorista ', adjustmentPct: '', items: [] })).toEqual({
      code: 'MAY',
      name: 'Mayorista',
      adjustmentPct: 0,
      items: [],
    });
  });

  it('replaces the agreed price of the same unit, and adds one for another unit', () => {
    const rice = { productId: 'rice', unitCode: 'box', salePrice: 10 };
    const oil = { productId: 'oil', unitCode: 'box', salePrice: 8 };
    expect(withAgreedPrice([rice, oil], { ...rice, salePrice: 12 })).toEqual([{ ...rice, salePrice: 12 }, oil]);
    expect(withAgreedPrice([rice], { ...rice, unitCode: 'unit' })).toHaveLength(2);
  });
});
