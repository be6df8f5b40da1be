import { expect, it } from 'vitest';
import { promotion } from '../../../core/testing/promotions';
import { stockProduct } from '../../../core/testing/selling';
import { cartLineOf } from './sale-draft';
import { openSaleWindow } from './testing';

const { shop, openSale, changed } = await openSaleWindow();
await stockProduct(shop, 'perno', 0, {
  baseUnitCode: 'unit',
  presentations: [
    { unitCode: 'unit', conversionFactor: 1, salePrice: 2.8 },
    { unitCode: 'box', conversionFactor: 50, salePrice: 126 },
  ],
});
const perno = await shop.readModelStore.getProductById('perno');
if (!perno) throw new Error('No product.');
const sale = await openSale();
const { draft, pricing } = sale;
const cart = () => draft.cart.map(({ unitCode, quantity, unitPrice }) => [quantity, unitCode, unitPrice]);

it('advises the pack that is cheaper, and takes it at one press', () => {
  draft.cart = [cartLineOf(perno, 0, 50)];
  expect(pricing.swap.aviso).toMatchObject({
    title: 'CONVIENE EN CAJA',
    text: '50 unidades salen S/ 140.00. En 1 caja sale S/ 126.00.',
    was: 'S/ 140.00',
    saving: 'ahorra S/ 14.00',
    btn: 'Cambiar a 1 Caja',
  });
  pricing.swap.applySwap();
  expect(cart()).toEqual([[1, 'box', 126]]);
});

it('says what is missing for a pack that costs little more', () => {
  draft.cart = [cartLineOf(perno, 0, 40)];
  expect(pricing.swap.aviso).toMatchObject({
    title: 'TE FALTAN 10 PARA LA CAJA',
    text: '40 unidades salen S/ 112.00. Por S/ 14.00 más se lleva 1 caja de 50.',
    was: '',
    extra: '+ S/ 14.00',
  });
  draft.cart = [cartLineOf(perno, 0, 39)];
  expect(pricing.swap.aviso).toBeUndefined();
});

it('offers larger packs under a line, and joins them to the packs already there', () => {
  draft.cart = [cartLineOf(perno, 0, 100), cartLineOf(perno, 1, 1)];
  expect(pricing.swap.bulkHints[0]).toEqual({
    items: [
      {
        presIndex: 1,
        unit: 'Caja ×50',
        price: 'S/ 126.00',
        saving: 'ahorra S/ 14.00',
        title: 'Cambiar esta línea a Caja ×50 — ahorra S/ 14.00 frente a llevarlo suelto',
      },
    ],
    more: 0,
  });
  pricing.swap.applyBulkHint(0, 1);
  expect(cart()).toEqual([[3, 'box', 126]]);
});

it('applies a combo to the units in a pack too, so that the pack saves nothing', async () => {
  const { tenantId, readModelStore } = shop;
  const combo = promotion({
    tenantId,
    promotionId: 'combo',
    endsAt: '2099-01-01T00:00:00.000Z',
    benefit: 'bundle_price',
    value: 5,
    bundleItems: [{ productId: 'perno', quantity: 2 }],
  });
  await readModelStore.savePromotion(combo);
  await changed('promotion');
  draft.cart = [cartLineOf(perno, 0, 50)];
  await expect.poll(() => pricing.total).toBe(125);
  expect(pricing.swap.bulkHints[0]?.items).toMatchObject([{ unit: 'Caja ×50', price: 'S/ 125.00', saving: '' }]);
  await readModelStore.savePromotion({ ...combo, active: false });
  await changed('promotion');
});

it('changes nothing in a layaway with an advance', () => {
  draft.cart = [cartLineOf(perno, 0, 50)];
  draft.editingPayments = [{ methodCode: 'cash', amount: 10 }];
  pricing.swap.applySwap();
  expect(cart()).toEqual([[50, 'unit', 2.8]]);
});

it('advises only what makes the whole cart cheaper', async () => {
  draft.editingPayments = [];
  const { tenantId, readModelStore } = shop;
  const order = promotion({ tenantId, endsAt: '2099-01-01T00:00:00.000Z', value: 20, minOrderTotal: 260 });
  await readModelStore.savePromotion(order);
  await changed('promotion');
  // The box alone saves 11.20. But without those units the order falls below the promotion's minimum and loses its
  // discount.
  draft.cart = [cartLineOf(perno, 0, 50), cartLineOf(perno, 1, 1, { unitPrice: 135, priceLocked: true })];
  await expect.poll(() => pricing.total).toBe(112 + 135);
  expect(pricing.swap.aviso).toBeUndefined();
});
