import { expect, it } from 'vitest';
import type { SerialRegistryEntry, UnitHistoryView } from '../../../../core/types/inventory-views';
import { dondeEsta, noneText, searchSerials, unitRow } from './serial-rows';
import { grainText } from './unit-texts';

const unit = (fields: object) =>
  ({
    serialNumber: 'SN-1',
    productName: 'Televisión',
    estado: 'fuera',
    ultimo: { sourceType: 'sale' },
    ...fields,
  }) as SerialRegistryEntry;

it('tells where a unit is, or how it left', () => {
  const cases: [object, string][] = [
    [{ estado: 'en_stock', locationName: 'Tienda · T1' }, 'Tienda · T1'],
    [{ estado: 'en_stock' }, 'En almacén'],
    [{}, 'Vendida'],
    [{ ultimo: { sourceType: 'transfer_out' } }, 'En traslado'],
    [{ ultimo: { sourceType: 'something_new' } }, 'Salió'],
  ];
  for (const [fields, text] of cases) expect(dondeEsta(unit(fields))).toBe(text);
});

it('finds a unit by the document with which it came in, and not only by its last one', () => {
  const rows = [
    unit({ entryDocumentNumber: 'R-01-000035', lastDocumentNumber: 'V-7' }),
    unit({ serialNumber: 'SN-2', estado: 'en_stock' }),
  ].map(unitRow);
  const found = (...asked: [Parameters<typeof searchSerials>[1], string]) =>
    searchSerials(rows, ...asked).map(({ unit }) => unit.serialNumber);
  expect(found('todas', ' r-01-000035')).toEqual(['SN-1']);
  expect(found('todas', 'television')).toEqual(['SN-1', 'SN-2']);
  expect(found('fuera', 'SN-2')).toEqual([]);
  expect([noneText('SN-2'), noneText(' ')]).toEqual(['Ninguna serie coincide con «SN-2».', 'Ninguna serie coincide.']);
});

it('says what a history follows and the purchase that it began with', () => {
  const text = (grano: string, compra?: object) => grainText({ grano, compra } as unknown as UnitHistoryView);
  expect(text('lot')).toBe('Este lote —el grupo, no una unidad— desde que entró');
  expect(text('product', { internalNumber: 'R-1', precision: 'approximate' })).toBe(
    'Todo el producto. Sin serie ni lote no hay una unidad que seguir · vino de R-1 (la última del producto)',
  );
  expect(text('serial', { viaSupplierReturnId: 'd1', precision: 'approximate' })).toBe(
    'Este aparato, desde que entró · vino de una compra, reemplazando a la unidad de esa compra',
  );
});
