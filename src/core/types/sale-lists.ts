import type { MethodAmount } from './cash';
import type { FiscalDocument } from './fiscal';
import type { SaleLink } from './receipts';
import type { ReceiptCreditNote, SaleReturnLine, SaleReturnReadModel } from './returns';
import type { SaleReadModel } from './sales';

/** Calendar days of the shop ("YYYY-MM-DD"), both included. */
export interface DaysAsked {
  from: string;
  to: string;
}

/** One sale in the lists and trays. */
export interface SaleListRow
  extends Pick<
    SaleReadModel,
    | 'saleId'
    | 'terminalId'
    | 'locationId'
    | 'status'
    | 'createdAt'
    | 'documentNumber'
    | 'orderNumber'
    | 'deliveryStatus'
    | 'layawayDays'
  > {
  terminalName: string;
  total: number;
  /** Where goods that were paid still wait for the customer. */
  deliverySiteIds?: string[];
  /** How far its lines went below the system's own prices. */
  discountAmount: number;
  /** Some goods were sold without stock and nothing has covered them yet. */
  negativePending: boolean;
  /** Of those, some have no cost at all. */
  negativeZeroBasis: boolean;
  /** Absent: nothing came back. */
  returned?: 'full' | 'partial';
  /** This and what follows: only on a sale with advances. */
  advancePaid?: number;
  /** Of the last one. */
  advanceAt?: string;
  advanceNumbers?: string[];
  /** "B001-00000123". */
  advanceFiscal?: string[];
  fiscal?: Pick<FiscalDocument, 'serie' | 'numero' | 'status'>;
  operatorName?: string;
  customerName?: string;
  customerDoc?: string;
}

/** A paid sale, to be found again when its customer brings something back. */
export interface ReturnableSale {
  saleId: string;
  /** The short id when the sale has none. */
  number: string;
  /** As it stands on the customer's paper. */
  fiscalNumber?: string;
  date: string;
  total: number;
  customerName?: string;
  customerDoc?: string;
  products: { productId: string; sku: string; name: string }[];
}

export interface SaleReturnListItem
  extends Pick<
    SaleReturnLine,
    'productId' | 'sku' | 'name' | 'unitCode' | 'quantity' | 'unitPrice' | 'reasonCode' | 'capas'
  > {
  credit: number;
  /** The units went to the damaged goods. */
  damaged: boolean;
  damagedCost: number;
}

/** One credit note, with all that its paper shows. */
export interface SaleReturnListRow
  extends Pick<
    SaleReturnReadModel,
    | 'returnId'
    | 'documentNumber'
    | 'originalSaleId'
    | 'locationId'
    | 'reasonCode'
    | 'restockingFee'
    | 'storeCreditVoucher'
  > {
  /** Of the returned sale; its short id when it has none. */
  saleNumber: string;
  date: string;
  total: number;
  subtotal: number;
  taxTotal: number;
  /** Of older returns, which name a single refund. */
  refundMethod?: string;
  refundAmount: number;
  refunds?: MethodAmount[];
  /** The sale that this return's credit paid at once. */
  aplicadoAVenta?: SaleLink;
  /** Electronic ones. More than one where a layaway's advances have documents of their own. */
  creditNotes: ReceiptCreditNote[];
  customerName?: string;
  customerDoc?: string;
  items: SaleReturnListItem[];
}
