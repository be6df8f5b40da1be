import { beforeEach, describe, expect, it } from 'vitest';
import { MAX_TABS } from './tab-model';
import { useTabsStore } from './useTabsStore';

const tabs = useTabsStore();
const titles = () => tabs.tabs.map(({ title, num }) => (num ? `${title} #${num}` : title));
const fill = () => {
  while (tabs.newDoc('producto'));
};

beforeEach(() => tabs.reset());

describe('new tabs', () => {
  it('are added right after the active one', () => {
    tabs.newDoc('venta');
    tabs.openTool('caja');
    tabs.select(tabs.tabs[0]?.id ?? '');
    tabs.openTool('catalogo');
    expect(titles()).toEqual(['Venta #1', 'Productos', 'Caja']);
    expect(tabs.activeTab?.kind).toBe('catalogo');
  });

  it('get the smallest free number, but none if the sale has a name of its own', () => {
    const [first, second] = [tabs.newDoc('venta'), tabs.newDoc('venta'), tabs.newDoc('venta')];
    tabs.openQuotationSale('q1', 'COT-7');
    tabs.close(second?.id ?? '');
    tabs.newDoc('venta');
    expect(titles().toSorted()).toEqual(['Venta #1', 'Venta #2', 'Venta #3', 'Venta · COT-7']);
    tabs.close(first?.id ?? '');
    expect(tabs.newDoc('cotizacion')?.num).toBe(1);
  });

  it('can’t be opened if there are too many, but a tab that is open can still be shown', () => {
    tabs.openTool('caja');
    tabs.openReceipt('venta', 's1');
    fill();
    expect(tabs.tabs).toHaveLength(MAX_TABS);
    const active = tabs.activeId;
    expect(tabs.newDoc('venta') ?? tabs.openTool('catalogo') ?? tabs.openFactura('f1')).toBeUndefined();
    expect(tabs.activeId).toBe(active);
    expect(tabs.openTool('caja')?.id).toBe(tabs.activeId);
    expect(tabs.openReceipt('venta', 's1')?.id).toBe(tabs.activeId);
  });

  it('never get the id of an earlier tab, not even after a reset', () => {
    const id = tabs.newDoc('venta')?.id;
    tabs.reset();
    expect(tabs.newDoc('venta')).toMatchObject({ num: 1 });
    expect(tabs.activeId).not.toBe(id);
  });
});

describe('an open document is found again', () => {
  const cases: [string, () => unknown, () => unknown][] = [
    ['receipt', () => tabs.openReceipt('venta', 'x'), () => tabs.openReceipt('compra', 'x')],
    ['product', () => tabs.openProducto('p1'), () => tabs.openProducto('p2')],
    ['kardex of a product and the kardex tool', () => tabs.openKardex('p1', 'Kardex'), () => tabs.openTool('kardex')],
    ['customer', () => tabs.openCliente('c1', 'Rosa'), () => tabs.openCliente()],
    ['reception of a transfer', () => tabs.openRecepcion('t1'), () => tabs.openRecepcion()],
    ['returns list', () => tabs.openDevolucionHub(), () => tabs.openDevolucion('s1')],
    [
      'history of a lot, whose code another product has too',
      () => tabs.openHistoriaUnidad({ lotCode: 'L1', productId: 'p1' }),
      () => tabs.openHistoriaUnidad({ lotCode: 'L1', productId: 'p2' }),
    ],
  ];

  it.each(cases)('%s', (_, open, openOther) => {
    const tab = open();
    expect(openOther()).not.toBe(tab);
    expect(open()).toBe(tab);
    expect(tabs.tabs).toHaveLength(2);
  });
});

it('after closing a tab, shows the one that was used last before it', () => {
  const sale = tabs.newDoc('venta');
  const cash = tabs.openTool('caja');
  const products = tabs.openTool('catalogo');
  tabs.select(sale?.id ?? '');
  tabs.openTool('catalogo');
  tabs.close(cash?.id ?? '');
  expect(tabs.activeId).toBe(products?.id);
  tabs.close(products?.id ?? '');
  expect(tabs.activeId).toBe(sale?.id);
  tabs.close(sale?.id ?? '');
  expect(tabs.activeTab).toBeUndefined();
});

it('turns a quotation into its document and back into an editor', () => {
  const tab = tabs.newDoc('cotizacion');
  const id = tab?.id ?? '';
  tabs.setDirty(id, true);
  tabs.setTabData(id, { quotationId: 'q1', recienGuardada: true }, 'COT-1');
  expect(tab).toMatchObject({ title: 'COT-1', num: undefined, dirty: false });
  expect(tabs.openQuotation('q1', 'COT-1', true)).toBe(tab);
  expect(tab?.data).toEqual({ quotationId: 'q1', editing: true });
});

it('opening a tool that is already open replaces, merges or removes its data', () => {
  tabs.openTool('reabastecimiento', { productId: 'p1', locationId: 'l1' });
  expect(tabs.openTool('reabastecimiento')?.data).toEqual({ productId: 'p1', locationId: 'l1' });
  expect(tabs.openTool('reabastecimiento', { productId: 'p2' })?.data).toEqual({ productId: 'p2' });
  tabs.openCostos('p1');
  expect(tabs.openCostos()?.data).toEqual({ productId: 'p1' });
  tabs.openStock('p1', 'Arroz', { sku: 'A', mode: 'entry' });
  expect(tabs.openStock('p1', 'Arroz', { mode: 'exit' })?.data).toEqual({ productId: 'p1', sku: 'A', mode: 'exit' });
  tabs.openSeparadas({ productId: 'p1' });
  expect(tabs.openSeparadas()?.data).toBeUndefined();
});
