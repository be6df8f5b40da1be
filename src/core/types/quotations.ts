import type { CommandBase } from './actor';
import type { PriceConsent } from './sale-commands';
import type { CustomerSnapshot, OccasionalCustomer, SaleLine, SaleLineInput, SaleTotals } from './sales';

/** An expired quotation is still "sent". */
export type QuotationStatus = 'draft' | 'sent' | 'accepted' | 'converted' | 'cancelled';

/** A priced offer that the customer accepts through a public link. */
export interface QuotationReadModel {
  tenantId: string;
  quotationId: string;
  number: string;
  publicToken: string;
  status: QuotationStatus;
  locationId: string;
  terminalId: string;
  /** "YYYY-MM-DD" in the business's time zone. */
  issuedOn: string;
  items: SaleLine[];
  totals: SaleTotals;
  customerId?: string;
  customerSnapshot?: CustomerSnapshot;
  priceListId?: string;
  validityDays: number;
  /** The last valid day. */
  expiresOn: string;
  deliveryTime?: string;
  conditions?: string;
  createdBy: string;
  createdAt: string;
  updatedAt: string;
  sentAt?: string;
  acceptedAt?: string;
  acceptedBy?: 'business' | 'customer';
  cancelledAt?: string;
  cancelReason?: string;
  convertedAt?: string;
  convertedSaleId?: string;
}

/** A quotation as the list shows it, without its lines. */
export type QuotationListRow = Omit<QuotationReadModel, 'items'>;

/** What is offered, to whom and on which terms. An update removes the fields that it leaves out. */
export interface QuotationDraft extends PriceConsent {
  items: SaleLineInput[];
  customerId?: string;
  occasionalCustomer?: OccasionalCustomer;
  priceListId?: string;
  validityDays?: number;
  deliveryTime?: string;
  conditions?: string;
}

export interface CreateQuotationCommand extends CommandBase, QuotationDraft {
  locationId: string;
  terminalSeries: string;
}

export interface UpdateQuotationCommand extends CommandBase, QuotationDraft {
  quotationId: string;
}

export interface QuotationCommand extends CommandBase {
  quotationId: string;
}

export interface AcceptQuotationCommand extends QuotationCommand {
  by: 'business' | 'customer';
}

export interface CancelQuotationCommand extends QuotationCommand {
  reason?: string;
}
