import { expect, it } from 'vitest';
import type { TransferReadModel } from '../../../../core/types/transfers';
import { scanNotices } from '../../../composables/scans';
import { openPurchasingWindow } from '../../purchasing/testing';
import { useTransferArrival } from './useTransferArrival';
import { useTransferDocument } from './useTransferDocument';

const milk = { productId: 'leche', sku: 'LEC', name: 'Leche' };
const sent = (...quantities: number[]) =>
  ({
    ...{ transferId: 't1', status: 'shipped', destinationLocationId: 'tienda' },
    lines: quantities.map((quantity) => ({
      ...{ ...milk, quantity },
      tramos: [{ quantity, unitCost: 1, sourceType: 'purchase', sourceId: 'c1' }],
    })),
  }) as unknown as TransferReadModel;

it('goods that the paper doesn’t expect are told to whoever scans them', async () => {
  const { openScreen, knownProduct } = await openPurchasingWindow(undefined, { listTransfers: () => [sent(2)] });
  await knownProduct('leche', { name: 'Leche', gtin: '7750182000505' });
  await knownProduct('arroz', { name: 'Arroz', gtin: '7750182000123' });
  const arrival = await openScreen('recepcion-transfer', { transferId: 't1' }, () =>
    useTransferArrival(useTransferDocument('t1')),
  );
  for (const code of ['7750182000505', '7750182000505']) await arrival.box.takeScan(code);
  expect([...scanNotices.keys()]).toEqual([]);
  for (const code of ['7750182000505', '7750182000123', '999']) await arrival.box.takeScan(code);
  expect(arrival.lines).toMatchObject([{ received: 2 }]);
  expect([...scanNotices.keys()]).toEqual([
    'De Leche solo hay 2 en tránsito.',
    'Arroz no está en esta transferencia.',
    'No hay ningún producto con el código 999.',
  ]);
});

it('a box fills up every line of its product, whatever was scanned before it', async () => {
  const { openScreen, knownProduct } = await openPurchasingWindow(undefined, { listTransfers: () => [sent(12, 5)] });
  await knownProduct('leche', {
    gtin: '7750182000505',
    presentations: [
      { unitCode: 'NIU', conversionFactor: 1, salePrice: 5 },
      { unitCode: 'BX', conversionFactor: 12, salePrice: 55, gtin: '7750182000512' },
    ],
  });
  const arrival = await openScreen('recepcion-transfer', { transferId: 't1' }, () =>
    useTransferArrival(useTransferDocument('t1')),
  );
  for (let piece = 0; piece < 5; piece++) await arrival.box.takeScan('7750182000505');
  await arrival.box.takeScan('7750182000512');
  expect(arrival.lines).toMatchObject([{ received: 12 }, { received: 5 }]);
});
