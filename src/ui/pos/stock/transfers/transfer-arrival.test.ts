import { expect, it } from 'vitest';
import type { TransferReadModel } from '../../../../core/types/transfers';
import { scanNotices } from '../../../composables/scans';
import { openPurchasingWindow } from '../../purchasing/testing';
import { useTransferArrival } from './useTransferArrival';
import { useTransferDocument } from './useTransferDocument';

const milk = { productId: 'leche', sku: 'LEC', name: 'Leche', quantity: 2 };
const transfer = {
  ...{ transferId: 't1', status: 'shipped', destinationLocationId: 'tienda' },
  lines: [{ ...milk, tramos: [{ quantity: 2, unitCost: 1, sourceType: 'purchase', sourceId: 'c1' }] }],
} as unknown as TransferReadModel;

it('goods that the paper doesn’t expect are told to whoever scans them', async () => {
  const { openScreen, knownProduct } = await openPurchasingWindow(undefined, { listTransfers: () => [transfer] });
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
