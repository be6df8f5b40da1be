import { beforeEach, describe, expect, it } from 'vitest';
import { aReturnedLine, aSaleReturn } from '../../testing/records';
import { createTestShop, type TestShop } from '../../testing/shop';
import type { CreatePromotionCommand, PromotionReadModel } from '../../types/promotions';
import type { SaleReturnReadModel } from '../../types/returns';
import type { SaleLine, SaleReadModel } from '../../types/sales';
import {
  buildPromotionReport,
  createPromotion,
  listPromotionSales,
  moveUsedPromotionUnits,
  setPromotionActive,
  updatePromotion,
} from './promotions';

let shop: TestShop;
beforeEach(async () => {
  shop = await createTestShop();
});

const create = (fields: Partial<CreatePromotionCommand> = {}) =>
  createPromotion(shop, {
    ...shop.as('supervisor'),
    name: ' Verano ',
    startsAt: '2026-01-01T05:00:00.000Z',
    endsAt: '2030-01-01T04:59:59.999Z',
    scope: 'all',
    benefit: 'percent',
    value: 10,
    ...fields,
  });
const update = (promotionId: string, fields: Partial<CreatePromotionCommand>) =>
  updatePromotion(shop, { ...shop.as('supervisor'), promotionId, ...fields });

describe('the promotion catalogue', () => {
  it('keeps what an update leaves out and removes what it sends as null', async () => {
    const conditions = { startTime: '18:00', endTime: '22:00', minQuantity: 6, minOrderTotal: 50, maxUnits: 30 };
    const { promotionId } = await create(conditions);
    expect(await update(promotionId, { value: 15 })).toMatchObject({ ...conditions, name: 'Verano', value: 15 });

    await update(promotionId, {
      startTime: null,
      endTime: null,
      minQuantity: null,
      minOrderTotal: null,
      maxUnits: null,
    });
    const stored = await shop.readModelStore.getPromotionById(promotionId);
    for (const condition of Object.keys(conditions)) expect(stored).not.toHaveProperty(condition);
    expect(stored).toMatchObject({ value: 15, active: true, unitsUsed: 0 });
  });

  it('keeps a list only if the promotion uses it', async () => {
    const { promotionId } = await create({ scope: 'category', categoryIds: ['drinks'], customerScope: 'with_list' });
    const combo = await update(promotionId, {
      benefit: 'bundle_price',
      customerScope: 'all',
      priceListIds: ['vip'],
      bundleItems: [
        { productId: 'a', quantity: 1 },
        { productId: 'b', quantity: 2 },
      ],
    });
    expect(combo).toMatchObject({ scope: 'products', productIds: ['a', 'b'], categoryIds: [] });
    expect(combo.priceListIds).toBeUndefined();
    const plain = await update(promotionId, { benefit: 'percent', scope: 'all' });
    expect(plain).toMatchObject({ productIds: [] });
    expect(plain.bundleItems).toBeUndefined();
  });

  it('writes nothing that breaks a rule, and only for supervisors', async () => {
    await expect(create({ value: 100 })).rejects.toThrow('Un descuento del 100 % regalaría el producto.');
    await expect(create(shop.as('cashier'))).rejects.toThrow('un supervisor');
    expect(await shop.readModelStore.listPromotions(shop.tenantId, true)).toEqual([]);
  });

  it('tells the other terminals of every switch', async () => {
    const { promotionId } = await create();
    await setPromotionActive(shop, { ...shop.as('admin'), promotionId, active: false });
    await setPromotionActive(shop, { ...shop.as('admin'), promotionId, active: false });
    const events = await shop.eventStore.listByAggregate(promotionId);
    expect(events.map(({ type }) => type)).toEqual([
      'PromotionCreated',
      'PromotionDeactivated',
      'PromotionDeactivated',
    ]);
    expect(events[1]).toMatchObject({ payload: { promotionId, name: 'Verano', active: false } });
  });
});

describe('the units of a cap', () => {
  const unitsUsed = async (promotionId: string) => (await shop.readModelStore.getPromotionById(promotionId))?.unitsUsed;

  it('are used up by sales and free again after voids, and the counter never falls below zero', async () => {
    const { promotionId } = await create({ maxUnits: 30 });
    const { promotionId: uncapped } = await create();
    const now = shop.clock.nowISO();
    const line = { promotionId, quantity: 3, conversionFactor: 6 };
    const move = (lines: Parameters<typeof moveUsedPromotionUnits>[1], sign: 1 | -1) =>
      moveUsedPromotionUnits(shop.readModelStore, lines, sign, now);

    await move(
      [line, { promotionId, quantity: 18, promotionCoveredQuantity: 12 }, { promotionId: uncapped, quantity: 5 }],
      1,
    );
    expect(await unitsUsed(promotionId)).toBe(30);
    expect(await unitsUsed(uncapped)).toBe(0);
    await move([line, { promotionId: 'gone', quantity: 1 }], -1);
    expect(await unitsUsed(promotionId)).toBe(12);
    await move([line], -1);
    expect(await unitsUsed(promotionId)).toBe(0);
  });
});

describe('what promotions sold', () => {
  const saleLine = (fields: Partial<SaleLine>): SaleLine => ({
    productId: 'cola',
    sku: 'COLA',
    name: 'Cola',
    quantity: 1,
    unitPrice: 8,
    taxRate: 0.18,
    unitCode: 'unit',
    baseUnitCode: 'unit',
    conversionFactor: 1,
    baseQuantity: 1,
    baseUnitPrice: 8,
    lineSubtotal: 0,
    lineTax: 0,
    lineTotal: 8,
    ...fields,
  });
  const saveSale = async (saleId: string, fields: Partial<SaleReadModel>, ...items: SaleLine[]) =>
    shop.readModelStore.saveSale({
      tenantId: shop.tenantId,
      saleId,
      terminalId: 'till',
      locationId: 'tienda',
      cashierId: 'ana',
      createdAt: shop.clock.nowISO(),
      status: 'paid',
      items,
      totals: { subtotal: 0, taxTotal: 0, total: 0 },
      payments: [],
      ...fields,
    });
  const promoted = ({ promotionId }: PromotionReadModel, fields: Partial<SaleLine> = {}) =>
    saleLine({ promotionId, promotionDiscount: 2, listUnitPrice: 8, ...fields });

  it('counts paid sales inside the period, the largest discount first', async () => {
    const [summer, cola] = [await create(), await create({ name: 'Cola' })];
    const at = (day: number) => ({ createdAt: `2026-03-0${day}T15:00:00.000Z` });
    await saveSale('s1', at(1), promoted(summer, { quantity: 3, lineTotal: 24 }), promoted(cola), promoted(cola));
    await saveSale('s2', at(2), promoted(summer), saleLine({ promotionId: 'gone', promotionDiscount: 9 }));
    await saveSale('before', { createdAt: '2026-02-28T23:59:59.999Z' }, promoted(summer));
    await saveSale('after', { createdAt: '2026-03-02T15:00:00.001Z' }, promoted(summer));
    await saveSale('held', { ...at(1), status: 'open' }, promoted(summer));

    const period = { fromISO: '2026-03-01T00:00:00.000Z', toISO: '2026-03-02T15:00:00.000Z' };
    expect(await buildPromotionReport(shop, shop.tenantId, period)).toEqual([
      { promotionId: 'gone', name: 'Promoción eliminada', sales: 1, units: 1, discountTotal: 9, revenue: 8 },
      { promotionId: summer.promotionId, name: 'Verano', sales: 2, units: 4, discountTotal: 8, revenue: 32 },
      { promotionId: cola.promotionId, name: 'Cola', sales: 1, units: 2, discountTotal: 4, revenue: 16 },
    ]);
  });

  it('is shown with the exact discount of its lines, without goods that came back', async () => {
    const pair = await create({ name: 'Lleva 12' });
    // Twelve at 2.50 for 28.00: to the cent, one is 0.17 cheaper.
    const dozen = { quantity: 12, unitPrice: 2.3333, listUnitPrice: 2.3333, lineTotal: 28 };
    const line = promoted(pair, { ...dozen, promotionDiscount: 0.17, promotionBasePrice: 2.5 });
    await saveSale('old', { createdAt: '2026-02-20T15:00:00.000Z' }, line);
    await saveSale('new', { createdAt: '2026-03-01T15:00:00.000Z' }, line);
    const report = async () => {
      const period = { fromISO: '2026-03-01T00:00:00.000Z', toISO: '2026-03-31T00:00:00.000Z' };
      const [row] = await buildPromotionReport(shop, shop.tenantId, period);
      return [row?.sales, row?.units, row?.discountTotal, row?.revenue];
    };
    expect(await report()).toEqual([1, 12, 2, 28]);
    const items = [aReturnedLine('cola', { quantity: 6, baseQuantity: 6, lineTotal: 14 })];
    for (const originalSaleId of ['old', 'new']) {
      const back = aSaleReturn(originalSaleId, { originalSaleId, createdAt: '2026-03-05T15:00:00.000Z', items });
      await shop.readModelStore.saveSaleReturn(back);
    }
    expect(await report()).toEqual([1, 0, 0, 0]);
  });

  it('lists the sales and returns that make up the counter', async () => {
    const promotion = await create({ maxUnits: 30 });
    const capped = { quantity: 18, listUnitPrice: 8.67, promotionDiscount: 1.33, lineTotal: 156 };
    await saveSale(
      'capped',
      { documentNumber: 'V-01-000001' },
      promoted(promotion, { ...capped, promotionCoveredQuantity: 12, promotionLineAmount: 156 }),
    );
    await saveSale('packs', {}, saleLine({}), promoted(promotion, { quantity: 2, conversionFactor: 6, lineTotal: 96 }));
    await saveSale('voided', { status: 'voided' }, promoted(promotion));
    const returned: SaleReturnReadModel = {
      tenantId: shop.tenantId,
      returnId: 'r',
      originalSaleId: 'packs',
      terminalId: 'till',
      locationId: 'tienda',
      cashierId: 'ana',
      createdAt: shop.clock.nowISO(),
      items: [
        {
          saleLineIndex: 1,
          productId: 'cola',
          sku: 'COLA',
          name: 'Cola',
          unitCode: 'sixpack',
          unitPrice: 48,
          taxRate: 0.18,
          quantity: 1,
          baseQuantity: 6,
          lineSubtotal: 40.68,
          lineTax: 7.32,
          lineTotal: 48,
          restockUnitCost: 0,
          restocked: true,
        },
      ],
      totals: { subtotal: 40.68, taxTotal: 7.32, total: 48 },
      restockCost: 0,
      documentNumber: 'NC-01-000001',
    };
    await shop.readModelStore.saveSaleReturn(returned);

    const rows = await listPromotionSales(shop, shop.tenantId, promotion.promotionId);
    expect(rows).toMatchObject([
      { documentNumber: 'NC-01-000001', coveredQuantity: -6, promoUnitPrice: 8, promoAmount: -48, isReturn: true },
      { saleId: 'packs', quantity: 12, coveredQuantity: 12, promoUnitPrice: 8, promoAmount: 96 },
      { documentNumber: 'V-01-000001', quantity: 18, coveredQuantity: 12, promoUnitPrice: 8, promoAmount: 96 },
    ]);
    expect(await listPromotionSales(shop, 'other', promotion.promotionId)).toEqual([]);
  });
});
