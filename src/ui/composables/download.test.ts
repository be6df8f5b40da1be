import { expect, it } from 'vitest';
import { csvOf } from './download';

it('writes a table that spreadsheets read', async () => {
  const table = csvOf(['Fecha', 'Almacén'], [['a "b"', 12.5, undefined], ['x,y\nz']]);
  expect(await table.text()).toBe('Fecha,Almacén\n"a ""b""","12.5",""\n"x,y\nz"');
});
