import { buildProductModel } from '../../../../core/domain/catalogue/product-model';
import type { ProductReadModel } from '../../../../core/types/products';
import type { PromotionReadModel } from '../../../../core/types/promotions';

/* Goods and promotions for tests, plain unless a test says otherwise. */

export const aProduct = (
  productId: string,
  salePrice: number,
  units: Record<string, [factor: number, price: number]> = {},
  categoryId?: string,
): ProductReadModel =>
  buildProductModel({
    tenantId: 't',
    productId,
    sku: productId,
    name: productId,
    baseUnitCode: 'unit',
    salePrice,
    categoryId,
    presentations: Object.entries(units).map(([unitCode, [conversionFactor, price]]) => ({
      unitCode,
      conversionFactor,
      salePrice: price,
    })),
    nowISO: '2026-08-01T00:00:00.000Z',
  });

export const aPromotion = (fields: Partial<PromotionReadModel> = {}): PromotionReadModel => ({
  tenantId: 't',
  promotionId: 'p',
  name: 'Promo',
  active: true,
  startsAt: '2026-08-10T05:00:00.000Z',
  endsAt: '2026-08-18T04:59:59.999Z',
  scope: 'all',
  productIds: [],
  categoryIds: [],
  locationIds: [],
  benefit: 'percent',
  value: 10,
  createdAt: '',
  updatedAt: '',
  ...fields,
});

export const byId = (...products: ProductReadModel[]) => new Map(products.map((each) => [each.productId, each]));
