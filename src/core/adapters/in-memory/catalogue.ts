import { normalizeAttributeCode } from '../../domain/catalogue/attributes';
import { tieneCodigo } from '../../domain/catalogue/product-model';
import { newestFirst } from '../../domain/text';
import type { AttributeDefinitionReadModel } from '../../types/attributes';
import type { CategoryReadModel } from '../../types/categories';
import type { PriceListReadModel } from '../../types/price-lists';
import type { ProductReadModel } from '../../types/products';
import type { PromotionReadModel } from '../../types/promotions';
import type { CatalogueRecords } from '../../types/read-model-store';
import { codedShelf, shelf } from './shelf';

export function catalogueRecords(): CatalogueRecords {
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

  return {
    saveProduct: products.save,
    getProductById: products.get,
    getProductBySku: products.getByCode,
    getProductByGtin: async (tenantId, code) =>
      products.select(tenantId, (product) => product.active && tieneCodigo(product, code))[0] ?? null,
    listProducts: products.listActive,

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
    listPromotions: async (tenantId, includeInactive = false) =>
      promotions.select(tenantId, (promotion) => includeInactive || promotion.active, newestFirst('startsAt')),
  };
}
