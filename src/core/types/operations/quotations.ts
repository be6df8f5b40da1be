import type {
  CreateQuotationCommand,
  QuotationListRow,
  QuotationReadModel,
  UpdateQuotationCommand,
} from '../quotations';
import type { PackingTable, Request } from './form';

/** Prices promised to a customer for some days. */
export interface QuotationsOperations {
  /** Newest first. */
  listQuotations(): QuotationListRow[];
  getQuotation(quotationId: string): QuotationReadModel | null;
  createQuotation(quotation: Request<CreateQuotationCommand, 'locationId'>): QuotationReadModel;
  updateQuotation(changes: Request<UpdateQuotationCommand>): QuotationReadModel;
  markQuotationSent(quotationId: string): QuotationReadModel;
  acceptQuotation(quotationId: string): QuotationReadModel;
  cancelQuotation(quotationId: string, reason?: string): QuotationReadModel;
  /** The address under which the customer sees it. */
  enlaceDeCotizacion(quotationId: string): string;
}

export const quotationsOperations: PackingTable<QuotationsOperations> = {
  listQuotations: 'none',
  getQuotation: 'given',
  createQuotation: 'given',
  updateQuotation: 'given',
  markQuotationSent: 'given',
  acceptQuotation: 'given',
  cancelQuotation: ['quotationId', 'reason'],
  enlaceDeCotizacion: 'given',
};
