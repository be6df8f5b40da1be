import { beforeEach, expect, it } from 'vitest';
import { nextTick, reactive } from 'vue';
import { aProduct } from '../../../../core/testing/records';
import type { ProductLedgerView, ProductLedgerViewRow } from '../../../../core/types/inventory-views';
import { createTestApp, openTestWindow } from '../../../stores/testing';
import { OWN_TAB } from '../../../tabs/useOwnTab';
import { useTabsStore } from '../../../tabs/useTabsStore';
import { ledgerFile } from './ledger-export';
import { TYPE_OPTIONS, useKardex } from './useKardex';

const row = (fields: Partial<ProductLedgerViewRow>) =>
  ({
    movementId: 'm',
    type: 'out',
    sourceType: 'sale',
    quantity: 2,
    locationId: 'tienda',
    value: 6,
    effectiveAt: '2026-05-03T15:00:00.000Z',
    balanceAfter: 8,
    balanceValue: 24,
    reason: 'Sale paid',
    ...fields,
  }) as ProductLedgerViewRow;

interface Asked {
  productId: string;
  latest?: number;
  maxRows?: number;
  consolidateLayers?: boolean;
}
const asked: Asked[] = [];
let answer: (request: Asked) => ProductLedgerView | Promise<ProductLedgerView>;

globalThis.requestIdleCallback = () => 0;
const window = await openTestWindow({
  getProductLedger: (request) => {
    asked.push(request as Asked);
    return answer(request as Asked);
  },
  listLocations: () => [],
  listCashiers: () => [],
  listCategories: () => [],
  listCatalogue: () => ({
    complete: true,
    revision: 1,
    products: [aProduct('a', { name: 'Arroz', defaultTaxRate: 0.18 })],
  }),
});
await window.push({ isInitialized: true, currentRole: 'admin' });
const tabs = useTabsStore();

const settled = () => new Promise((resolve) => setTimeout(resolve, 5));

async function open(productId: string, data: { valued?: boolean } = {}) {
  const tab = tabs.openKardex(productId, `Kardex · ${productId}`, data);
  if (!tab) throw new Error('No tab.');
  const opened: { kardex?: ReturnType<typeof useKardex> } = {};
  const props = reactive({
    get productId() {
      return (tab.data as { productId: string }).productId;
    },
    get data() {
      return tab.data as { valued?: boolean };
    },
  });
  createTestApp({
    setup() {
      opened.kardex = useKardex(props);
      return () => null;
    },
  })
    .provide(OWN_TAB, tab.id)
    .mount({ parent: null });
  if (!opened.kardex) throw new Error('No screen.');
  await settled();
  return { kardex: opened.kardex, tab };
}

beforeEach(() => {
  tabs.reset();
  asked.length = 0;
  answer = ({ productId, latest, maxRows = latest }) => ({
    opening: 10,
    openingValue: 30,
    isCut: maxRows !== undefined && maxRows < 2000,
    rows: [row({ movementId: productId }), row({ movementId: 'value', sourceType: 'revaluation' })],
  });
});

it('shows the latest movements at once, and older ones when asked', async () => {
  const { kardex } = await open('a');
  expect([asked.length, asked[0]?.latest, kardex.ledger?.isCut]).toEqual([1, 200, true]);
  expect(kardex.rows.map(({ movementId }) => movementId)).toEqual(['a']);
  await kardex.readFurther();
  expect([asked.at(-1)?.latest, asked.at(-1)?.maxRows, kardex.ledger?.isCut]).toEqual([undefined, 2000, false]);
  kardex.view = 'valorizado';
  await settled();
  expect(asked.at(-1)).toMatchObject({ consolidateLayers: false, maxRows: 200 });
  expect(kardex.rows).toHaveLength(2);
});

it('can show only returns to suppliers, or only those of customers', () => {
  const labels = Object.fromEntries(TYPE_OPTIONS.map(({ value, label }) => [value, label]));
  expect(labels).toMatchObject({
    supplier_return: 'Devolución al proveedor',
    sale_return: 'Devolución',
    consignment_return: 'Devolución de consignación',
  });
});

it('hides costs from workers who may not see them', async () => {
  await window.push({ currentRole: 'cashier' });
  const { kardex } = await open('a', { valued: true });
  expect([kardex.valued, asked[0]?.consolidateLayers]).toEqual([false, true]);
  await window.push({ currentRole: 'admin' });
});

it('shows the kardex of the product that is chosen, without movements of the one before', async () => {
  const { kardex, tab } = await open('a');
  kardex.filters.from = '2026-05-01';
  let fail = (_: Error) => {};
  answer = () =>
    new Promise((_, reject) => {
      fail = reject;
    });
  kardex.choose({ productId: 'b', name: 'Yogur', sku: 'YOG' });
  await nextTick();
  expect([kardex.ledger, kardex.rows, kardex.filters.from]).toEqual([undefined, [], '']);
  await settled();
  fail(new Error('La base está ocupada.'));
  await settled();
  expect([kardex.rows.length, kardex.name]).toEqual([0, 'Yogur']);
  expect(tab).toMatchObject({ title: 'Kardex · Yogur', data: { productId: 'b' } });
  expect(tabs.openKardex('a', 'Kardex · Arroz')?.id).not.toBe(tab.id);
});

it('shows the price paid if it differs from the cost by which the stock is valued', async () => {
  const { kardex } = await open('a');
  expect([kardex.paidText(10, 11.8), kardex.paidText(10, undefined)]).toEqual(['c/IGV 11.80', 'c/IGV 11.80']);
  expect([kardex.paidText(10, 10.004), kardex.paidText(undefined, 5)]).toEqual(['', '']);
});

it('exports what is shown, as numbers that add up', async () => {
  const rows = [
    row({ serialNumbers: ['A1', 'A2'], lotCode: 'L', unitCost: 3.33333, balanceUnitCost: 3 }),
    row({ type: 'in', sourceType: 'manual_adjustment', reason: 'dice "roto"' }),
  ];
  const file = (valued: boolean, opening: number) =>
    ledgerFile({
      rows,
      valued,
      opening,
      openingValue: 10,
      placeLabel: () => 'Tienda',
      workerName: () => 'Ana',
    }).text();
  expect(await file(false, 3)).toBe(
    [
      'Fecha,Movimiento,Cantidad,Concepto,Almacén,Lote/Series,Motivo,Saldo,Operador',
      '"2026-05-03T15:00:00.000Z","out","-2","Venta","Tienda","A1 A2","Venta cobrada","8","Ana"',
      '"2026-05-03T15:00:00.000Z","in","2","Ajuste manual","Tienda","","dice ""roto""","8","Ana"',
      '"","","","Saldo inicial","","","","3",""',
    ].join('\n'),
  );
  const [titles, sale, , opening] = (await file(true, 3)).split('\n');
  expect(titles).toMatch(/Saldo,Costo unit\.,Valor,Saldo valor,Costo prom\.,Operador$/);
  expect(sale).toMatch(/"8","3\.3333","-6","24","3","Ana"$/);
  expect(opening).toMatch(/"3","","","10","3\.33",""$/);
  expect((await file(true, 0)).split('\n').at(-1)).toMatch(/"0","","","10","",""$/);
});
