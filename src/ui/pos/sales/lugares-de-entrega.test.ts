import { expect, it } from 'vitest';
import { lugaresConocidos, lugarInicial } from './lugares-de-entrega';

const ALMACEN = { address: 'Jr. Almacén 9' };
const OBRA = { address: 'Obra Norte', ubigeo: '150122', department: 'LIMA', province: 'LIMA', district: 'MIRAFLORES' };

it('lists the address of the customer once, with the district that its text names', () => {
  const lugares = lugaresConocidos(' Av. Larco 345 LIMA - LIMA - MIRAFLORES ', undefined, [
    { address: 'AV. LARCO 345 LIMA - LIMA - MIRAFLORES' },
    OBRA,
  ]);
  expect(lugares.map(({ key, lugar }) => [key, lugar.district])).toEqual([
    ['cliente', 'MIRAFLORES'],
    ['g1', 'MIRAFLORES'],
  ]);
});

it.each([
  ['a saved place before the own address', 'Av. Lima 1', [OBRA], undefined, 'g0'],
  ['the own address where none is saved', 'Av. Lima 1', [], undefined, 'cliente'],
  ['another address where nothing is known', ' ', [], undefined, 'otra'],
  ['the place chosen before', 'Av. Lima 1', [OBRA, ALMACEN], { address: ' JR. ALMACÉN 9' }, 'g1'],
  ['a typed place chosen before', 'Av. Lima 1', [ALMACEN], { ...OBRA, address: 'Jr. Almacén 9' }, 'otra'],
])('starts with %s', (_, direccion, guardadas, actual, key) => {
  expect(lugarInicial(lugaresConocidos(direccion, undefined, guardadas), actual)).toBe(key);
});
