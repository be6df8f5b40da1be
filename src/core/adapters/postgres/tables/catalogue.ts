import { affectationForRate } from '../../../domain/tax';
import type { AttributeDefinitionReadModel } from '../../../types/attributes';
import type { CategoryReadModel } from '../../../types/categories';
import type { PriceListReadModel } from '../../../types/price-lists';
import type { ProductReadModel } from '../../../types/products';
import type { PromotionReadModel } from '../../../types/promotions';
import { recordTable } from '../table';

export const products = recordTable<ProductReadModel>(
  'core_products',
  {
    tenantId: 'text',
    productId: 'text',
    categoryId: 'text',
    sku: 'text',
    name: 'text',
    trackingMode: 'text',
    standardCost: 'number',
    baseUnitCode: 'text',
    defaultTaxRate: 'number',
    active: 'flag',
    createdAt: 'text',
    updatedAt: 'text',
    presentations: 'json',
    priceTiers: 'list',
    esPerecedero: { kind: 'flag', column: 'is_perishable', whenAbsent: false },
    gtin: 'text',
    returnable: { kind: 'flag', whenAbsent: true },
    saleQuantityStep: { kind: 'number', whenAbsent: 1 },
    attributes: { kind: 'json', whenAbsent: [] },
    detractionRate: 'number',
    detractionCode: 'filled',
    taxAffectation: 'text',
  },
  {
    complete: (product) => ({
      ...product,
      taxAffectation: product.taxAffectation ?? affectationForRate(product.defaultTaxRate),
    }),
    indexes: [
      '(tenant_id, sku)',
      '(tenant_id, gtin) WHERE gtin IS NOT NULL',
      'USING gin (presentations jsonb_path_ops)',
    ],
  },
);

export const categories = recordTable<CategoryReadModel>(
  'core_categories',
  {
    tenantId: 'text',
    categoryId: 'text',
    code: 'text',
    name: 'text',
    parentCategoryId: 'text',
    active: 'flag',
    createdAt: 'text',
    updatedAt: 'text',
    nameTemplate: 'json',
  },
  { indexes: ['(tenant_id, code)'] },
);

export const attributeDefinitions = recordTable<AttributeDefinitionReadModel>(
  'core_attribute_defs',
  {
    tenantId: 'text',
    attributeId: 'text',
    code: 'text',
    name: 'text',
    dataType: 'text',
    unitDomain: 'text',
    appliesToAll: 'flag',
    appliesToCategoryIds: { kind: 'json', whenAbsent: [] },
    required: 'flag',
    values: { kind: 'json', column: 'value_options', whenAbsent: [] },
    active: 'flag',
    createdAt: 'text',
    updatedAt: 'text',
  },
  { indexes: ['(tenant_id, code)'] },
);

export const priceLists = recordTable<PriceListReadModel>(
  'core_price_lists',
  {
    tenantId: 'text',
    priceListId: 'text',
    code: 'text',
    name: 'text',
    adjustmentPct: 'number',
    items: { kind: 'json', whenAbsent: [] },
    active: 'flag',
    createdAt: 'instant',
    updatedAt: 'instant',
  },
  { kept: ['createdAt'], indexes: ['(tenant_id, code)'] },
);

export const promotions = recordTable<PromotionReadModel>(
  'core_promotions',
  {
    tenantId: 'text',
    promotionId: 'text',
    name: 'text',
    startsAt: 'text',
    endsAt: 'text',
    scope: 'text',
    categoryIds: { kind: 'json', whenAbsent: [] },
    productIds: { kind: 'json', whenAbsent: [] },
    locationIds: { kind: 'json', whenAbsent: [] },
    benefit: 'text',
    value: 'number',
    weekdays: { kind: 'list', whenAbsent: [] },
    startTime: 'text',
    endTime: 'text',
    minQuantity: 'number',
    maxUnits: 'number',
    unitsUsed: { kind: 'number', whenAbsent: 0 },
    fixedPriceFactor: 'number',
    bundleItems: 'list',
    customerScope: { kind: 'text', whenAbsent: 'all' },
    priceListIds: 'list',
    priority: { kind: 'number', whenAbsent: 0 },
    minOrderTotal: 'number',
    active: 'flag',
    createdAt: 'text',
    updatedAt: 'text',
  },
  { kept: ['createdAt'], indexes: ['(tenant_id, ends_at)'] },
);
