import fc from 'fast-check';
import { expect, it } from 'vitest';
import type { PurchaseOrderReadModel } from '../../types/purchase-orders';
import { fillingOf } from './order-filling';
import { pricePurchaseLine } from './purchase-lines';

const BOX = { unitCode: 'CAJ', conversionFactor: 12 };
const PIECE = { unitCode: 'NIU', conversionFactor: 1 };
const goods = { productId: 'p', sku: 'P', name: 'P', taxRate: 0.18, costIncludesTax: true };
const order = {
  purchaseOrderId: 'o',
  items: [
    pricePurchaseLine({ ...goods, ...BOX, quantity: 2, unitCost: 70.8 }),
    pricePurchaseLine({ ...goods, ...PIECE, quantity: 12, unitCost: 11.8 }),
  ],
} as PurchaseOrderReadModel;

const counted = fc.record({
  pieces: fc.integer({ min: 1, max: 36 }),
  as: fc.constantFrom(BOX, PIECE, { ...PIECE, orderedAs: BOX }),
});

it('the whole order costs what was agreed, in any number of deliveries and whatever unit they are counted in', () => {
  fc.assert(
    fc.property(fc.array(counted, { maxLength: 8 }), (deliveries) => {
      const filling = fillingOf(order, []);
      let left = 36;
      let cost = 0;
      for (const { pieces, as } of [...deliveries, { pieces: 36, as: PIECE }]) {
        const baseQuantity = Math.min(pieces, left);
        left -= baseQuantity;
        if (baseQuantity > 0) cost += baseQuantity * (filling.priceOf({ productId: 'p', ...as, baseQuantity }) ?? 0);
      }
      expect(cost).toBeCloseTo(2 * 70.8 + 12 * 11.8, 6);
    }),
  );
});

it('goods beyond the ordered quantity cost as much as the rest', () => {
  const filling = fillingOf(order, []);
  expect(filling.priceOf({ productId: 'p', ...BOX, baseQuantity: 24 })).toBeCloseTo(5.9, 9);
  expect(filling.priceOf({ productId: 'p', ...PIECE, baseQuantity: 12 })).toBeCloseTo(11.8, 9);
  expect(filling.priceOf({ productId: 'p', ...BOX, baseQuantity: 12 })).toBeCloseTo(5.9, 9);
  expect(filling.priceOf({ productId: 'q', ...BOX, baseQuantity: 12 })).toBeUndefined();
});
