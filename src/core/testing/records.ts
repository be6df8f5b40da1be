import type { AttributeDefinitionReadModel } from '../types/attributes';
import type { CategoryReadModel } from '../types/categories';
import type { ProductReadModel } from '../types/products';
import type { SaleReturnLine, SaleReturnReadModel } from '../types/returns';
import type { SaleLine, SaleReadModel } from '../types/sales';
import type { InventoryLayerReadModel, StockMovementReadModel } from '../types/stock';

/* Whole records of the test shop, with ordinary values unless a test gives others. */

const at = '2026-01-05T10:00:00.000Z';
const stamps = { createdAt: at, updatedAt: at };

export const aProduct = (productId: string, fields: Partial<ProductReadModel> = {}): ProductReadModel => ({
  tenantId: 'shop',
  productId,
  sku: productId.toUpperCase(),
  name: productId,
  trackingMode: 'none',
  esPerecedero: false,
  returnable: true,
  saleQuantityStep: 1,
  standardCost: 1,
  baseUnitCode: 'NIU',
  defaultTaxRate: 0.18,
  taxAffectation: 'gravado',
  active: true,
  presentations: [{ unitCode: 'NIU', conversionFactor: 1, salePrice: 2 }],
  attributes: [],
  ...stamps,
  ...fields,
});

export const aCategory = (categoryId: string, fields: Partial<CategoryReadModel> = {}): CategoryReadModel => ({
  tenantId: 'shop',
  categoryId,
  code: categoryId,
  name: categoryId,
  active: true,
  ...stamps,
  ...fields,
});

export const anAttribute = (
  code: string,
  fields: Partial<AttributeDefinitionReadModel> = {},
): AttributeDefinitionReadModel => ({
  tenantId: 'shop',
  attributeId: code,
  code,
  name: code,
  dataType: 'text',
  appliesToAll: true,
  appliesToCategoryIds: [],
  required: false,
  values: [],
  active: true,
  ...stamps,
  ...fields,
});

export const aSaleLine = (productId: string, fields: Partial<SaleLine> = {}): SaleLine => ({
  productId,
  sku: productId.toUpperCase(),
  name: productId,
  quantity: 1,
  unitPrice: 2,
  taxRate: 0.18,
  unitCode: 'NIU',
  baseUnitCode: 'NIU',
  conversionFactor: 1,
  baseQuantity: 1,
  baseUnitPrice: 2,
  lineSubtotal: 1.69,
  lineTax: 0.31,
  lineTotal: 2,
  ...fields,
});

export const aSale = (saleId: string, fields: Partial<SaleReadModel> = {}): SaleReadModel => ({
  tenantId: 'shop',
  saleId,
  terminalId: 'till-1',
  locationId: 'tienda',
  cashierId: 'cashier',
  createdAt: at,
  status: 'paid',
  items: [aSaleLine('leche')],
  totals: { subtotal: 1.69, taxTotal: 0.31, total: 2 },
  payments: [],
  ...fields,
});

/** One whole unit of the first line, back on the shelf and refunded in cash. */
export const aReturnedLine = (productId: string, fields: Partial<SaleReturnLine> = {}): SaleReturnLine => ({
  saleLineIndex: 0,
  productId,
  sku: productId.toUpperCase(),
  name: productId,
  unitCode: 'NIU',
  unitPrice: 2,
  taxRate: 0.18,
  quantity: 1,
  baseQuantity: 1,
  lineSubtotal: 1.69,
  lineTax: 0.31,
  lineTotal: 2,
  restockUnitCost: 1,
  restocked: true,
  ...fields,
});

export const aSaleReturn = (returnId: string, fields: Partial<SaleReturnReadModel> = {}): SaleReturnReadModel => ({
  tenantId: 'shop',
  returnId,
  originalSaleId: 'sale',
  terminalId: 'till-1',
  locationId: 'tienda',
  cashierId: 'supervisor',
  createdAt: at,
  items: [aReturnedLine('leche')],
  totals: { subtotal: 1.69, taxTotal: 0.31, total: 2 },
  refunds: [{ methodCode: 'cash', amount: 2 }],
  restockCost: 1,
  documentNumber: 'NC-01-000001',
  ...fields,
});

export const aMovement = (
  movementId: string,
  fields: Partial<StockMovementReadModel> = {},
): StockMovementReadModel => ({
  tenantId: 'shop',
  movementId,
  productId: 'leche',
  locationId: 'tienda',
  ownership: 'owned',
  type: 'in',
  quantity: 1,
  sourceType: 'purchase',
  sourceId: 'receipt',
  effectiveAt: at,
  createdAt: at,
  createdBy: 'supervisor',
  ...fields,
});

export const aLayer = (layerId: string, fields: Partial<InventoryLayerReadModel> = {}): InventoryLayerReadModel => ({
  tenantId: 'shop',
  layerId,
  productId: 'leche',
  locationId: 'tienda',
  ownership: 'owned',
  unitCost: 1,
  originalQuantity: 1,
  remainingQuantity: 1,
  status: 'open',
  sourceMovementId: `${layerId}-entry`,
  sourceType: 'purchase',
  sourceId: 'receipt',
  effectiveAt: at,
  ...stamps,
  ...fields,
});
