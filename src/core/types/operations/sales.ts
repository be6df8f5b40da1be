import type {
  AddPaymentCommand,
  CorrectPaymentMethodCommand,
  CreateSaleCommand,
  DeliverSaleCommand,
  ExtendLayawayCommand,
  UpdateOpenSaleItemsCommand,
  VoidSaleCommand,
} from '../sale-commands';
import type { SaleReadModel } from '../sales';
import type { PackingTable, Request } from './form';

/** Selling: a sale from its first line to the goods in the customer's hands. */
export interface SalesOperations {
  createSale(sale: Request<CreateSaleCommand, 'locationId'>): SaleReadModel;
  updateOpenSaleItems(changes: Request<UpdateOpenSaleItemsCommand>): SaleReadModel;
  addPayment(payment: Request<AddPaymentCommand>): SaleReadModel;
  voidSale(sale: Request<VoidSaleCommand>): SaleReadModel;
  correctPaymentMethod(correction: Request<CorrectPaymentMethodCommand>): SaleReadModel;
  deliverSale(delivery: Request<DeliverSaleCommand>): SaleReadModel;
  extendLayaway(extension: Request<ExtendLayawayCommand>): SaleReadModel;
}

export const salesOperations: PackingTable<SalesOperations> = {
  createSale: 'given',
  updateOpenSaleItems: 'given',
  addPayment: 'given',
  voidSale: 'given',
  correctPaymentMethod: 'given',
  deliverSale: 'given',
  extendLayaway: 'given',
};
