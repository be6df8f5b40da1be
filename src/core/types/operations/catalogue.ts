import type {
  AddAttributeValue,
  AttributeDefinitionReadModel,
  DeactivateAttributeValue,
  DefineAttribute,
  SwitchAttribute,
  UpdateAttribute,
} from '../attributes';
import type { CategoryReadModel, CreateCategory, UpdateCategory } from '../categories';
import type { CatalogueUpdate, CreateProduct, ProductReadModel, UpdateProduct } from '../products';
import type { StockLevelsUpdate } from '../stock';
import type { PackingTable, Request } from './form';

/** What the shop sells. */
export interface CatalogueOperations {
  /** Inactive products included. */
  listCatalogue(sinceRevision?: number): CatalogueUpdate;
  listProducts(includeInactive?: boolean): ProductReadModel[];
  getProduct(productId: string): ProductReadModel | null;
  listStockLevels(sinceRevision?: number): StockLevelsUpdate;
  createProduct(product: Request<CreateProduct>): ProductReadModel;
  updateProduct(changes: Request<UpdateProduct>): void;
  deactivateProduct(productId: string): void;
  activateProduct(productId: string): void;
  listCategories(includeInactive?: boolean): CategoryReadModel[];
  createCategory(category: Request<CreateCategory>): CategoryReadModel;
  updateCategory(changes: Request<UpdateCategory>): CategoryReadModel;
  listAttributeDefinitions(includeInactive?: boolean): AttributeDefinitionReadModel[];
  findAttributeByCode(code: string): AttributeDefinitionReadModel | null;
  defineAttribute(attribute: Request<DefineAttribute>): AttributeDefinitionReadModel;
  updateAttribute(changes: Request<UpdateAttribute>): AttributeDefinitionReadModel;
  addAttributeValue(value: Request<AddAttributeValue>): AttributeDefinitionReadModel;
  deactivateAttributeValue(value: Request<DeactivateAttributeValue>): AttributeDefinitionReadModel;
  deactivateAttribute(attribute: Request<SwitchAttribute>): AttributeDefinitionReadModel;
  activateAttribute(attribute: Request<SwitchAttribute>): AttributeDefinitionReadModel;
}

export const catalogueOperations: PackingTable<CatalogueOperations> = {
  listCatalogue: 'given',
  listProducts: 'given',
  getProduct: 'given',
  listStockLevels: 'given',
  createProduct: 'given',
  updateProduct: 'given',
  deactivateProduct: 'given',
  activateProduct: 'given',
  listCategories: 'given',
  createCategory: 'given',
  updateCategory: 'given',
  listAttributeDefinitions: 'given',
  findAttributeByCode: 'given',
  defineAttribute: 'given',
  updateAttribute: 'given',
  addAttributeValue: 'given',
  deactivateAttributeValue: 'given',
  deactivateAttribute: 'given',
  activateAttribute: 'given',
};
