import { it } from 'vitest';
import { createTestShop } from '../testing/shop';
import { saveTestProduct } from '../testing/stock';
import { recordStockEntry } from './stock-entries';
import { receiveTransfer } from './transfer-arrivals';
import { shipTransfer, transferStock } from './transfers';
import { createAdjustment } from './adjustments';
it('time', async () => {
  const shop = await createTestShop();
  await saveTestProduct(shop, { productId: 'p' });
  const who = { ...shop.as('admin'), terminalSeries: '1' };
  const lines = [{ productId: 'p', quantity: 1 }];
  for (let round = 0; round < 10; round++) {
    const t: Record<string, number> = {};
    const timed = async <T>(k: string, f: () => Promise<T>) => { const s = performance.now(); const r = await f(); t[k] = (t[k] ?? 0) + performance.now() - s; return r; };
    for (let i = 0; i < 300; i++) {
      await timed('enter', () => recordStockEntry(shop, { ...who, productId: 'p', locationId: 'almacen', quantity: 2, unitCost: 1 }));
      await timed('move', () => transferStock(shop, { ...who, sourceLocationId: 'almacen', destinationLocationId: 'tienda', lines }));
      const s = await timed('ship', () => shipTransfer(shop, { ...who, sourceLocationId: 'almacen', destinationLocationId: 'tienda', lines }));
      await timed('receive', () => receiveTransfer(shop, { ...who, transferId: s.transferId }));
      await timed('adjust', () => createAdjustment(shop, { ...who, locationId: 'tienda', reason: 'merma', items: [{ productId: 'p', deltaBaseQty: -2 }] }));
    }
    console.log(round, Object.entries(t).map(([k, v]) => `${k} ${(v / 300).toFixed(2)}`).join('  '));
  }
}, 600_000);
