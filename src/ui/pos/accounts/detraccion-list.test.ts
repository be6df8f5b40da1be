import { expect, test } from 'vitest';
import type { DetraccionRow } from '../../../core/types/fiscal';
import { type DepositFilter, filterDetracciones, pendingDeposits } from './detraccion-list';

const row = (documento: string, monto: number, deposited: boolean): DetraccionRow => ({
  saleId: documento,
  fecha: '2026-03-05T15:00:00.000Z',
  documento,
  cliente: 'Sur SAC',
  clienteDoc: `2012345678${monto % 10}`,
  total: 1000,
  detraction: {
    tipo: '',
    tipoLabel: '',
    codigo: '037',
    porcentaje: 12,
    monto,
    cuenta: '1',
    medioPago: '001',
    ...(deposited && {
      deposito: { constancia: '1', fecha: '2026-03-06', registradoPor: 'ana', registradoEn: '2026-03-06' },
    }),
  },
});

const rows = [row('F001-00000123', 120, false), row('F001-00000124', 85, true), row('V-01-7', 31, false)];

test.each<[DepositFilter, string, string[]]>([
  ['pendientes', '', ['F001-00000123', 'V-01-7']],
  ['depositadas', ' f001 ', ['F001-00000124']],
  ['todas', 'sur', ['F001-00000123', 'F001-00000124', 'V-01-7']],
  ['todas', '20123456781', ['V-01-7']],
  ['depositadas', 'V-01', []],
])('among those %s, "%s" finds %j', (state, search, found) => {
  expect(filterDetracciones(rows, state, search).map(({ documento }) => documento)).toEqual(found);
});

test('the sum of pending deposits doesn’t depend on the filters', () => expect(pendingDeposits(rows)).toBe(151));
