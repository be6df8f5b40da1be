import type { ProductReadModel } from '../../types/products';
import { listedRecord, type Projection } from './projection';

const { created, updated, activated, deactivated } = listedRecord<ProductReadModel>(
  {
    id: 'productId',
    find: (store, id) => store.getProductById(id),
    save: (store, product) => store.saveProduct(product),
  },
  {
    productId: 'text',
    sku: 'text',
    name: 'text',
    trackingMode: 'text',
    standardCost: 'number',
    defaultTaxRate: 'number',
    presentations: 'records',
    attributes: 'records',
  },
  ({ baseUnitCode }) => ({ baseUnitCode }),
);

export const product: Projection<'product'> = {
  ProductCreated: created,
  ProductUpdated: updated,
  ProductActivated: activated,
  ProductDeactivated: deactivated,
};
