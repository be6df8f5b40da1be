import { expect, it } from 'vitest';
import type { LocationReadModel } from '../../../core/types/locations';
import type { PromotionReadModel } from '../../../core/types/promotions';
import { runningLiquidation } from './running-liquidation';

const place = (locationId: string, siteId: string) => ({ locationId, siteId, active: true }) as LocationReadModel;
const places = [place('tienda', 'centro'), place('almacen', 'centro'), place('otro', 'norte')];
const shop = ['tienda', 'almacen'];

it.each([
  [{ locationIds: shop }, true],
  [{ locationIds: ['tienda'] }, true],
  [{ locationIds: [] }, false],
  [{ locationIds: ['tienda', 'otro'] }, false],
  [{ locationIds: shop, productIds: ['yogur', 'leche'] }, false],
  [{ locationIds: shop, fixedPriceFactor: 6 }, false],
  [{ locationIds: shop, benefit: 'percent' }, false],
  [{ locationIds: shop, endsAt: '2026-05-09' }, false],
] as [Partial<PromotionReadModel>, boolean][])(
  'lets the dialog change the shop’s own markdown of the product, but no larger campaign: %o',
  (fields, isOwn) => {
    const promotion = {
      active: true,
      benefit: 'fixed_price',
      value: 4.5,
      scope: 'products',
      productIds: ['yogur'],
      startsAt: '2026-05-01',
      endsAt: '2026-05-21',
      ...fields,
    } as PromotionReadModel;
    const goods = { productId: 'yogur', locationId: 'tienda' };
    expect(runningLiquidation([promotion], places, goods, '2026-05-10')).toBe(isOwn ? promotion : undefined);
  },
);
