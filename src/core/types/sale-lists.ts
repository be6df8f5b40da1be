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
  /** The sites where paid goods still wait for the customer. */
  deliverySiteIds?: string[];
  /** By how much its lines were sold below the system's own prices. */
  discountAmount: number;
  /** Some goods were sold without stock and nothing has covered them yet. */
  negativePending: boolean;
  /** Some of these goods have no known cost at all. */
  negativeZeroBasis: boolean;
  /** Absent: nothing came back. */
  returned?: 'full' | 'partial';
  /** The fields that begin with "advance" are set only on a sale with advances. */
  advancePaid?: number;
  /** The time of the last advance. */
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
  /** The number on the customer's receipt. */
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
  /**
   * Electronic credit notes. There may be several for a layaway, because each of its advances has a document of its
   * own.
   */
  creditNotes: ReceiptCreditNote[];
  customerName?: string;
  customerDoc?: string;
  items: SaleReturnListItem[];
}
