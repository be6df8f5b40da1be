import type { CatalogueOperations } from '../../../../core/types/operations/catalogue';
import type { Asynchronous } from '../../../../core/types/operations/form';
import {
  activateAttribute,
  addAttributeValue,
  deactivateAttribute,
  deactivateAttributeValue,
  defineAttribute,
  findAttributeByCode,
  listAttributeDefinitions,
  updateAttribute,
} from '../../../../core/use-cases/catalogue/attributes';
import { createCategory, listCategories, updateCategory } from '../../../../core/use-cases/catalogue/categories';
import {
  activateProduct,
  createProduct,
  deactivateProduct,
  listCatalogue,
  listProducts,
  updateProduct,
} from '../../../../core/use-cases/catalogue/products';
import { listStockLevels } from '../../../../core/use-cases/stock/stock-levels';
import type { CoreService } from '../core-service';
import { command, idCommand, own, silent, storeRead, tenantQuery } from '../forms';

export const catalogue = (service: CoreService): Asynchronous<CatalogueOperations> => ({
  listCatalogue: tenantQuery(service, listCatalogue),
  listProducts: tenantQuery(service, listProducts),
  getProduct: storeRead(service, (store, tenantId, productId: string) =>
    own(store.getProductById(productId), tenantId),
  ),
  listStockLevels: tenantQuery(service, listStockLevels),
  createProduct: command(service, createProduct),
  updateProduct: silent(command(service, updateProduct)),
  deactivateProduct: silent(idCommand(service, 'productId', deactivateProduct)),
  activateProduct: silent(idCommand(service, 'productId', activateProduct)),
  listCategories: tenantQuery(service, listCategories),
  createCategory: command(service, createCategory),
  updateCategory: command(service, updateCategory),
  listAttributeDefinitions: tenantQuery(service, listAttributeDefinitions),
  findAttributeByCode: tenantQuery(service, findAttributeByCode),
  defineAttribute: command(service, defineAttribute),
  updateAttribute: command(service, updateAttribute),
  addAttributeValue: command(service, addAttributeValue),
  deactivateAttributeValue: command(service, deactivateAttributeValue),
  deactivateAttribute: command(service, deactivateAttribute),
  activateAttribute: command(service, activateAttribute),
});
