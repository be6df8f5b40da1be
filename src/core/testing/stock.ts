import type { ProductReadModel } from '../types/products';
import type { SaleReadModel, SaleStatus } from '../types/sales';
import type { TestShop } from './shop';

/** A product put straight into the store, for tests that care about its stock. */
export async function saveTestProduct(
  shop: TestShop,
  fields: Partial<ProductReadModel> & Pick<ProductReadModel, 'productId'>,
): Promise<ProductReadModel> {
  const product: ProductReadModel = {
    tenantId: shop.tenantId,
    sku: fields.productId.toUpperCase(),
    name: `Producto ${fields.productId}`,
    trackingMode: 'none',
    esPerecedero: false,
    returnable: true,
    saleQuantityStep: 1,
    standardCost: 0,
    baseUnitCode: 'NIU',
    defaultTaxRate: 0.18,
    taxAffectation: 'gravado',
    active: true,
    createdAt: '2026-01-01T00:00:00.000Z',
    updatedAt: '2026-01-01T00:00:00.000Z',
    presentations: [{ unitCode: 'NIU', conversionFactor: 1, salePrice: 20 }],
    attributes: [],
    ...fields,
  };
  await shop.readModelStore.saveProduct(product);
  return product;
}

/** A paid sale of one line, part of it sold without stock, as the till leaves it. */
export async function saveSaleWithoutStock(
  shop: TestShop,
  sale: { saleId: string; productId: string; locationId: string; provisionalQuantity: number; status?: SaleStatus },
): Promise<SaleReadModel> {
  const { saleId, productId, locationId, provisionalQuantity, status = 'paid' } = sale;
  const saved: SaleReadModel = {
    tenantId: shop.tenantId,
    saleId,
    terminalId: shop.terminalId,
    locationId,
    cashierId: 'cashier',
    createdAt: shop.clock.nowISO(),
    status,
    items: [
      {
        productId,
        sku: productId,
        name: productId,
        quantity: provisionalQuantity,
        unitPrice: 10,
        taxRate: 0,
        unitCode: 'NIU',
        baseUnitCode: 'NIU',
        conversionFactor: 1,
        baseQuantity: provisionalQuantity,
        baseUnitPrice: 10,
        lineSubtotal: 10 * provisionalQuantity,
        lineTax: 0,
        lineTotal: 10 * provisionalQuantity,
        provisionalQuantity,
        provisionalUnitCost: 0,
        provisionalBasis: 'zero',
        provisionalReconciledQuantity: 0,
      },
    ],
    totals: { subtotal: 10 * provisionalQuantity, taxTotal: 0, total: 10 * provisionalQuantity },
    payments: [],
  };
  await shop.readModelStore.saveSale(saved);
  return saved;
}
