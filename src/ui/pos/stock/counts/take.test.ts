import { expect, it } from 'vitest';
import type { AdjustmentReadModel } from '../../../../core/types/adjustments';
import { openPurchasingWindow } from '../../purchasing/testing';
import { useTake } from './useTake';

const counted = (productId: string) => ({ productId, sku: productId, name: productId, countLines: [] });
const { openScreen, knownProduct, settle } = await openPurchasingWindow(undefined, {
  getInventoryTake: () => ({ takeId: 't1', type: 'conteo_fisico', status: 'open' }) as never,
  listTakeSheets: () => [
    {
      adjustmentId: 'a1',
      status: 'draft',
      items: [counted('arroz'), counted('leche')],
    } as unknown as AdjustmentReadModel,
  ],
});
await knownProduct('arroz', { gtin: '7750182000123' });
await knownProduct('leche', { gtin: '7750182000451' });
await knownProduct('sal', { gtin: '7750182000789' });

it('finds what is scanned at the shelf, counted or not', async () => {
  const take = await openScreen('toma-doc', { takeId: 't1' }, () => useTake('t1'));
  await settle();
  const found = (text: string) => {
    take.search = text;
    return [take.matching.map(({ productId }) => productId), take.uncounted];
  };
  expect(found('')).toEqual([['arroz', 'leche'], 1]);
  expect(found('LECH')).toEqual([['leche'], 0]);
  expect(found('7750182000451')).toEqual([['leche'], 0]);
  expect(found('7750182000789')).toEqual([[], 1]);
});
