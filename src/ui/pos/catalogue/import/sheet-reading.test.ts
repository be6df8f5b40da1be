import { utils, type WorkSheet, write } from '@e965/xlsx';
import { describe, expect, it } from 'vitest';
import { readProductSheet, writeSheet } from './sheet-reading';
import { assertReasonableSize } from './sheet-size';

function fileOf(sheet: WorkSheet, bookType: 'xlsx' | 'biff8' = 'xlsx') {
  const book = utils.book_new();
  utils.book_append_sheet(book, sheet, 'Hoja');
  return new Uint8Array(write(book, { type: 'array', bookType }));
}

const tableOf = (...rows: unknown[][]) => utils.aoa_to_sheet(rows);
const bytes = (text: string) => new TextEncoder().encode(text);

describe('a spreadsheet', () => {
  it.each(['xlsx', 'biff8'] as const)('is read as it is stored (%s)', async (bookType) => {
    const table = tableOf(
      ['SKU ', 'Nombre', 'GTIN'],
      ['A1', 'Ñandú', 7750000000017],
      [],
      ['', '  ', null],
      ['A2', 'Té', '075'],
    );
    const { titles, records } = await readProductSheet(fileOf(table, bookType));
    expect(titles).toEqual(['SKU', 'Nombre', 'GTIN']);
    expect(records.map((record) => ({ ...record }))).toEqual([
      { SKU: 'A1', Nombre: 'Ñandú', GTIN: 7750000000017 },
      { SKU: 'A2', Nombre: 'Té', GTIN: '075' },
    ]);
  });

  it.each(['xlsx', 'biff8'] as const)('may begin with sheets that hold no rows (%s)', async (bookType) => {
    const book = utils.book_new();
    utils.book_append_sheet(book, tableOf(), 'Hoja1');
    utils.book_append_sheet(book, tableOf(['Lista de precios']), 'Portada');
    utils.book_append_sheet(book, tableOf(['SKU'], ['A1']), 'Precios');
    const { name, records } = await readProductSheet(new Uint8Array(write(book, { type: 'array', bookType })));
    expect([name, records.length]).toEqual(['Precios', 1]);
  });

  it('is read from its first sheet with rows if no sheet has a known title', async () => {
    const book = utils.book_new();
    utils.book_append_sheet(book, tableOf(), 'Hoja1');
    utils.book_append_sheet(book, tableOf(['Cosa', 'Vale'], ['Arroz', 4]), 'Hoja2');
    const { name } = await readProductSheet(new Uint8Array(write(book, { type: 'array', bookType: 'xlsx' })));
    expect(name).toBe('Hoja2');
  });

  it('may have two columns with one title, of which the right one is read', async () => {
    const table = tableOf(['SKU', 'Precio', 'Precio', ''], ['A1', 1, 2, 3]);
    table['!merges'] = [{ s: { r: 0, c: 2 }, e: { r: 0, c: 3 } }];
    const { records } = await readProductSheet(fileOf(table));
    expect({ ...records[0] }).toEqual({ SKU: 'A1', Precio: 2 });
  });

  it('may title its columns with any word', async () => {
    const { records } = await readProductSheet(fileOf(tableOf(['__proto__', 'constructor', 'SKU'], ['x', null, 'A1'])));
    const [record] = records;
    expect(record && Object.entries(record)).toEqual([
      ['__proto__', 'x'],
      ['SKU', 'A1'],
    ]);
    expect(record?.constructor).toBeUndefined();
  });

  it('gives the results of its formulas, and nothing for those that failed', async () => {
    const table = tableOf(['SKU', 'Precio', 'Costo'], ['A1', 0, 0]);
    table.B2 = { t: 'n', v: 4.5, f: 'C2*2' };
    table.C2 = { t: 'e', v: 7, f: '1/0' };
    const { records } = await readProductSheet(fileOf(table));
    expect({ ...records[0] }).toEqual({ SKU: 'A1', Precio: 4.5 });
  });

  it.each<[string, number, number | string]>([
    ['00000', 101, '00101'],
    ['"S/" #,##0.00', 53.865, 53.87],
    ['0.00', 1.005, 1.01],
    ['0.00', 0.085, 0.085],
    ['0.000', 53.865, 53.865],
    ['General', 39.9 * 1.4182, 56.5862],
    ['0.00', 7750182000123, 7750182000123],
  ])('has the number that people see in it: formatted "%s", %d is %s', async (format, value, seen) => {
    const table = tableOf(['Precio'], [value]);
    Object.assign(table.A2, { z: format });
    const { records } = await readProductSheet(fileOf(table));
    expect(records[0]?.Precio).toBe(seen);
  });

  it.each([
    ['a photo', new Uint8Array([0xff, 0xd8, 0xff, 0xe0, 1, 2, 3]), 'no es una hoja de Excel'],
    ['a text', bytes('SKU;Nombre\nA1;Arroz'), 'ábrela en Excel y guárdala como .xlsx'],
    ['nothing', new Uint8Array(), 'no es una hoja de Excel'],
    ['half a file', fileOf(tableOf(['SKU'])).slice(0, 900), 'está dañado'],
  ])('is not %s', async (_, file, text) => {
    await expect(readProductSheet(file)).rejects.toThrow(text);
  });

  it('that unpacks to more than the limit is refused, whatever size it claims', async () => {
    const file = fileOf(tableOf(['SKU'], ...Array.from({ length: 5000 }, () => ['siempre lo mismo'])));
    await expect(assertReasonableSize(file)).resolves.toBeUndefined();
    await expect(assertReasonableSize(file, 100_000)).rejects.toThrow('es demasiado grande');
    const view = new DataView(file.buffer);
    for (let at = 0; at < file.length - 30; at += 1) {
      if (view.getUint32(at, true) === 0x02014b50) view.setUint32(at + 24, 1, true);
    }
    await expect(assertReasonableSize(file, 100_000)).rejects.toThrow('es demasiado grande');
  });

  it('written here can be read again', async () => {
    const { titles, records } = await readProductSheet(
      writeSheet('Productos', [
        ['SKU', 'Factor'],
        ['A1', ''],
        ['', 50],
      ]),
    );
    expect(titles).toEqual(['SKU', 'Factor']);
    expect(records.map((record) => ({ ...record }))).toEqual([{ SKU: 'A1' }, { Factor: 50 }]);
  });
});
