import { withEditedEntries } from '../../domain/edited-entries';
import type { ProductPresentation, ProductReadModel } from '../../types/products';
import { listedRecord, type Projection } from './projection';

const unitKey = ({ unitCode }: ProductPresentation) => unitCode;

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
  ({ baseUnitCode, presentations: [base, ...others] }, { presentations, entries }) => {
    if (!entries) return { baseUnitCode };
    const [first = base, ...rest] = withEditedEntries([base, ...others], presentations, entries, unitKey);
    return { baseUnitCode, presentations: [first, ...rest] };
  },
);

export const product: Projection<'product'> = {
  ProductCreated: created,
  ProductUpdated: updated,
  ProductActivated: activated,
  ProductDeactivated: deactivated,
};
