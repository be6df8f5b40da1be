import { expect, it } from 'vitest';
import { aProduct } from '../../../../core/testing/records';
import type { SaleReceipt } from '../../../../core/types/receipts';
import { scanNotices } from '../../../keys/scans';
import { openPurchasingWindow } from '../../purchasing/testing';
import { aReceiptLine } from '../testing';
import { useEntrega } from './useEntrega';

let arrive = (_: SaleReceipt) => {};
const { openScreen, settle } = await openPurchasingWindow(undefined, {
  getReceipt: () =>
    new Promise<SaleReceipt>((resolve) => {
      arrive = resolve;
    }),
  listCatalogue: () => ({
    complete: true,
    revision: 1,
    products: ['arroz', 'sal'].map((id) => aProduct(id, { sku: id, name: id })),
  }),
});

it('finds what is scanned before the sale has been read', async () => {
  const delivery = await openScreen('entrega-doc', { saleId: 's' }, () => useEntrega('s'));
  const found = ['arroz', 'sal'].map((code) => delivery.find(code));
  await settle();
  expect([...scanNotices.keys()]).toEqual([]);
  arrive({ kind: 'venta', number: 'V-1', lines: [aReceiptLine({ sku: 'arroz' })] } as SaleReceipt);
  expect(await Promise.all(found)).toEqual([0, -1]);
  expect([...scanNotices.keys()]).toEqual(['sal no está en esta entrega.']);
});

it('offers nothing of a sale that was voided meanwhile', async () => {
  const delivery = await openScreen('entrega-doc', { saleId: 's' }, () => useEntrega('s'));
  arrive({ kind: 'venta', status: 'voided', number: 'V-1', lines: [aReceiptLine({ sku: 'arroz' })] } as SaleReceipt);
  await settle();
  expect([delivery.lines, delivery.error]).toEqual([[], 'No se entrega una venta anulada.']);
});
