import type { ProductPriceRow, ProductSupplierSummary, SupplierPricesQuery } from '../supplier-prices';
import type { CreateSupplier, SupplierReadModel, UpdateSupplier } from '../suppliers';
import type { PackingTable, Request } from './form';

/** Who the shop buys from, and on what terms. */
export interface SuppliersOperations {
  listSuppliers(includeInactive?: boolean): SupplierReadModel[];
  createSupplier(supplier: Request<CreateSupplier>): SupplierReadModel;
  updateSupplier(changes: Request<UpdateSupplier>): SupplierReadModel;
  deactivateSupplier(supplierId: string): void;
  reactivateSupplier(supplierId: string): void;

  listSupplierPrices(of: SupplierPricesQuery): ProductPriceRow[];
  /** The latest supplier first. */
  getProductSuppliers(productId: string): ProductSupplierSummary[];
}

export const suppliersOperations: PackingTable<SuppliersOperations> = {
  listSuppliers: 'given',
  createSupplier: 'given',
  updateSupplier: 'given',
  deactivateSupplier: 'given',
  reactivateSupplier: 'given',
  listSupplierPrices: 'given',
  getProductSuppliers: 'given',
};
