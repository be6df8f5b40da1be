import { expect, it } from 'vitest';
import { h } from 'vue';
import type { StockLevelsUpdate } from '../../core/types/stock';
import { createTestApp, openTestWindow } from '../stores/testing';
import { useStock } from './useStock';

let answer: StockLevelsUpdate = {
  revision: 1,
  complete: true,
  levels: { miel: { tienda: 13, almacen: 0.3 }, pan: { tienda: 5 } },
  consigned: { miel: { tienda: 10, almacen: 0.1 } },
};
const { push, changed } = await openTestWindow({ listStockLevels: () => answer });

it('tells the shop’s own goods from consigned ones, also after some were sold', async () => {
  let stock: ReturnType<typeof useStock> | undefined;
  createTestApp({
    setup() {
      stock = useStock();
      return () => h('p');
    },
  }).mount({ parent: null });
  await push({ isInitialized: true });
  expect([stock?.stockOf('miel'), stock?.ownedOf('miel'), stock?.ownedOf('miel', 'almacen')]).toEqual([13.3, 3.2, 0.2]);

  answer = { revision: 2, complete: false, levels: { miel: { tienda: 3 } }, consigned: { miel: {} } };
  await changed('inventory');
  expect([stock?.ownedOf('miel'), stock?.ownedOf('pan'), stock?.ownedOf('sal')]).toEqual([3, 5, 0]);
});
