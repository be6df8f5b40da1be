import { expect, it } from 'vitest';
import { aSale, aSaleLine } from '../../testing/records';
import type { CashSessionReadModel, ControlCounter, ControlDeCajaFila } from '../../types/cash';
import type { SaleReturnReadModel } from '../../types/returns';
import type { CartRemoval, SaleReadModel } from '../../types/sales';
import { buildControlDeCaja, type ControlDeCajaRecords, fueraDeLoComun } from './cash-control';

const march = { from: '2026-03-01T05:00:00.000Z', to: '2026-04-01T05:00:00.000Z' };
const inMarch = '2026-03-10T12:00:00.000Z';
const before = '2026-02-10T12:00:00.000Z';

const sale = (saleId: string, fields: Partial<SaleReadModel> = {}) =>
  aSale(saleId, { createdAt: inMarch, totals: { subtotal: 0, taxTotal: 0, total: 10 }, cashierId: 'ana', ...fields });

const removal = (kind: CartRemoval['kind'], afterCobro: boolean): CartRemoval => ({
  removalId: kind,
  tenantId: 'shop',
  at: inMarch,
  cashierId: 'ana',
  terminalId: 'till-1',
  kind,
  afterCobro,
  lines: [
    { productId: 'pan', name: 'Pan', quantity: 2, unitPrice: 1, amount: 2 },
    { productId: 'te', name: 'Té', quantity: 1, unitPrice: 3, amount: 3 },
  ],
  amount: 5,
});

const report = (records: Partial<ControlDeCajaRecords>) =>
  buildControlDeCaja({
    ...march,
    sales: [],
    returns: [],
    sessions: [],
    removals: [],
    isCash: (code) => code === 'cash',
    ...records,
  });

it('counts sales, voided ones, lowered prices and sales left waiting', () => {
  const lowered = [
    aSaleLine('te', { name: 'Té', quantity: 3, unitPrice: 4.5, listUnitPrice: 5 }),
    aSaleLine('pan', { unitPrice: 4.99995, listUnitPrice: 5 }),
  ];
  const { filas, hechos } = report({
    sales: [
      sale('old', { createdAt: before }),
      sale('voided', {
        createdAt: before,
        status: 'voided',
        documentNumber: 'V-01-000007',
        voided: { reason: 'Error', by: 'sonia', at: inMarch },
      }),
      sale('lowered', { items: lowered }),
      sale('plain', { totals: { subtotal: 0, taxTotal: 0, total: 5.01 } }),
      sale('waiting', { status: 'open' }),
      sale('layaway', { status: 'open', payments: [{ methodCode: 'cash', amount: 1, at: inMarch }] }),
    ],
  });
  expect(filas).toMatchObject([
    {
      cashierId: 'ana',
      ventas: 2,
      vendido: 15.01,
      ticket: 7.51,
      precioRebajado: { n: 1, monto: 1.5 },
      enEspera: { n: 1, monto: 10 },
      anulaciones: { n: 0, monto: 0 },
    },
    { cashierId: 'sonia', ventas: 0, ticket: 0, anulaciones: { n: 1, monto: 10 } },
  ]);
  expect(hechos.map(({ detalle }) => detalle).sort()).toEqual([
    '1 producto(s) sin cobrar',
    'Anuló V-01-000007 · Error',
    'Té ×3: 5.00 → 4.50',
  ]);
});

it('counts removed goods, cash given back and the differences at the close of the till', () => {
  const returned = (refunds: SaleReturnReadModel['refunds']) =>
    ({ returnId: 'r', cashierId: 'ana', createdAt: inMarch, refunds }) as SaleReturnReadModel;
  const closed = (difference: number): CashSessionReadModel => ({
    tenantId: 'shop',
    sessionId: 's',
    terminalId: 'till-1',
    cashierId: 'luis',
    openedAt: before,
    openedAmount: 0,
    status: 'closed',
    closedAt: inMarch,
    closedBy: 'ana',
    difference,
  });
  const { filas, hechos } = report({
    removals: [removal('line', false), removal('decrease', true), removal('clear', false), removal('tab_close', true)],
    returns: [
      returned([
        { methodCode: 'cash', amount: 20 },
        { methodCode: 'store_credit', amount: 10 },
      ]),
      returned([{ methodCode: 'store_credit', amount: 10 }]),
    ],
    sessions: [closed(-5), closed(0.004), { ...closed(9), closedAt: before }],
  });
  expect(filas).toMatchObject([
    {
      borrados: { n: 2, monto: 10 },
      borradosTrasCobro: { n: 1, monto: 5 },
      vaciados: { n: 2, monto: 10 },
      devEfectivo: { n: 1, monto: 20 },
      caja: -5,
      cajasCerradas: 2,
    },
  ]);
  expect(hechos.map(({ tipo, detalle }) => `${tipo} ${detalle}`)).toEqual([
    'devEfectivo Devolvió en efectivo',
    'borrados Quitó: Pan ×2, Té ×1',
    'borradosTrasCobro Bajó la cantidad: Pan ×2, Té ×1',
    'vaciados Vació el carrito: Pan ×2, Té ×1',
    'vaciados Cerró la venta con productos después de abrir el cobro: Pan ×2, Té ×1',
    'caja Faltante de caja',
  ]);
});

it('has no limit if a bound is absent, and counts nothing if a bound isn’t a time', () => {
  const sales = [sale('old', { createdAt: before }), sale('new')];
  expect(report({ sales, from: undefined }).filas[0]?.ventas).toBe(2);
  expect(report({ sales, from: 'ayer' }).filas).toEqual([]);
});

it('marks a cashier who does something far more often than the others', () => {
  const row = (cashierId: string, ventas: number, counter: ControlCounter, n: number) =>
    ({
      ...(report({ sales: [sale('x', { cashierId })] }).filas[0] as ControlDeCajaFila),
      ventas,
      [counter]: { n, monto: 0 },
    }) satisfies ControlDeCajaFila;
  const others = row('luis', 40, 'anulaciones', 2);
  expect(fueraDeLoComun([row('ana', 10, 'anulaciones', 4), others])).toEqual(['ana:anulaciones']);
  expect(fueraDeLoComun([row('ana', 10, 'anulaciones', 2), others])).toEqual([]);
  expect(fueraDeLoComun([row('ana', 10, 'vaciados', 3), others])).toEqual(['ana:vaciados']);
  expect(fueraDeLoComun([row('ana', 10, 'vaciados', 9)])).toEqual([]);
});
