import { normalizeAttributeCode } from '../../domain/catalogue/attributes';
import { tieneCodigo } from '../../domain/catalogue/product-model';
import { newestFirst } from '../../domain/text';
import type { AttributeDefinitionReadModel } from '../../types/attributes';
import type { CategoryReadModel } from '../../types/categories';
import type { PriceListReadModel } from '../../types/price-lists';
import type { ProductReadModel } from '../../types/products';
import type { PromotionReadModel } from '../../types/promotions';
import type { CatalogueRecords, FocusedReads } from '../../types/read-model-store';
import { RecentChanges } from './recent-changes';
import { codedShelf, shelf } from './shelf';

export function catalogueRecords(): CatalogueRecords &
  Pick<
    FocusedReads,
    'productChangesSince' | 'listProductsAsJson' | 'listInactiveProductIds' | 'listPromotionsNotOver'
  > {
  const products = codedShelf<ProductReadModel>(
    (product) => product.productId,
    (product) => product.sku,
  );
  const categories = codedShelf<CategoryReadModel>(
    (category) => category.categoryId,
    (category) => category.code,
  );
  const attributes = codedShelf<AttributeDefinitionReadModel>(
    (definition) => definition.attributeId,
    (definition) => definition.code,
    normalizeAttributeCode,
  );
  const priceLists = codedShelf<PriceListReadModel>(
    (priceList) => priceList.priceListId,
    (priceList) => priceList.code,
  );
  const promotions = shelf<PromotionReadModel>((promotion) => promotion.promotionId);
  const changes = new RecentChanges();

  return {
    productChangesSince: (revision) => changes.since(revision),
    async saveProduct(product) {
      changes.note(product.productId);
      await products.save(product);
    },
    getProductById: products.get,
    getProductBySku: products.getByCode,
    getProductByGtin: async (tenantId, code) =>
      products.select(tenantId, (product) => product.active && tieneCodigo(product, code))[0] ?? null,
    listProducts: products.listActive,
    listProductsAsJson: async (tenantId) => JSON.stringify(await products.listActive(tenantId, true)),
    listInactiveProductIds: async (tenantId) =>
      products.select(tenantId, ({ active }) => !active).map(({ productId }) => productId),

    saveCategory: categories.save,
    getCategoryById: categories.get,
    getCategoryByCode: categories.getByCode,
    listCategories: categories.listActive,

    saveAttributeDefinition: attributes.save,
    getAttributeDefinitionById: attributes.get,
    getAttributeDefinitionByCode: attributes.getByCode,
    listAttributeDefinitions: attributes.listActive,

    savePriceList: priceLists.save,
    getPriceListById: priceLists.get,
    getPriceListByCode: priceLists.getByCode,
    listPriceLists: priceLists.listActive,

    savePromotion: promotions.save,
    getPromotionById: promotions.get,
    listPromotionsNotOver: async (tenantId, nowISO) =>
      promotions.select(tenantId, ({ active, endsAt }) => active && endsAt >= nowISO, newestFirst('startsAt')),
    listPromotions: async (tenantId, includeInactive = false) =>
      promotions.select(tenantId, (promotion) => includeInactive || promotion.active, newestFirst('startsAt')),
  };
}
