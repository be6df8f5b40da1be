import type { DeliveryLocation } from './customers';
import type { CreditInstallment, ReceiptFiscal, SaleDetraction } from './fiscal';
import type { PurchaseItem, PurchaseStatus } from './purchases';
import type { ReceiptCreditNote, SaleReturnReadModel } from './returns';
import type { DeliveryStatus, PaymentPart, SaleLine, SaleStatus, SaleTotals } from './sales';
import type { TransferLine, TransferStatus } from './transfers';

/**
 * A sale, or a delivery from a supplier, with everything that its receipt shows. Beside each id there is a text for
 * people.
 */
export type ReceiptDetail = SaleReceipt | PurchaseReceipt;

export type ReceiptKind = ReceiptDetail['kind'];

interface Receipt extends SaleTotals {
  id: string;
  /** The internal number; of a held sale without one, the short id. */
  number: string;
  date: string;
}

/** Another sale, to be opened from this one. */
export interface SaleLink {
  saleId: string;
  documentNumber?: string;
}

export interface SaleReceipt extends Receipt {
  kind: 'venta';
  status: SaleStatus;
  /** The till. */
  party: string;
  operatorName?: string;
  customerId?: string;
  customerName?: string;
  customerDoc?: string;
  customerAddress?: string;
  deliveryLocation?: DeliveryLocation;
  /** The quotation from which it was made. */
  quotationId?: string;
  priceListId?: string;
  priceListName?: string;
  locationName?: string;
  locationAddress?: string;
  fiscal?: ReceiptFiscal;
  /** Two tills that couldn't reach each other charged it, and each issued a document. */
  otherFiscal?: ReceiptFiscal[];
  /** Paid without a comprobante, as the customer asked. */
  fiscalOptOut?: true;
  detraction?: SaleDetraction;
  creditInstallments?: CreditInstallment[];
  voided?: { reason: string; byName: string; at: string };
  deliveryStatus?: DeliveryStatus;
  /** Goods that came from another site. */
  transfers?: ReceiptTransfer[];
  layawayDays?: number;
  advances?: ReceiptAdvance[];
  lines: SaleReceiptLine[];
  payments: ReceiptPayment[];
  returns: ReceiptReturn[];
  /** The sale that this one corrects. The credit for the goods returned from it paid this one. */
  corrects?: SaleLink & { number: string };
}

/** Fields of a sale line that a receipt doesn't show, and that nobody needs to sell the same line again. */
type HiddenOfLine =
  | 'kind'
  | 'entregaDiferida'
  | 'priceAuthorizedBy'
  | 'promotionLineAmount'
  | 'baseQuantity'
  | 'baseUnitPrice'
  | 'lineSubtotal'
  | 'lineTax'
  | 'deliveredQuantity'
  | 'handovers'
  | 'lineCost'
  | 'lineCostGross'
  | 'costDifference'
  | 'provisionalUnitCost'
  | 'provisionalBasis'
  | 'provisionalLocationId'
  | 'provisionalCostStays'
  | 'stockCostGross'
  | 'coveredCostChange';

export interface SaleReceiptLine extends Omit<SaleLine, HiddenOfLine> {
  priceAuthorizedByName?: string;
  promotionName?: string;
  /** In the line's unit, like `deliveredQuantity`. */
  returnedQuantity?: number;
  deliveredQuantity?: number;
}

/** A payment, or one part of a divided one. */
export interface ReceiptPayment extends PaymentPart {
  at?: string;
  sessionId?: string;
  /** The payment's place in the sale. */
  paymentIndex: number;
  split?: true;
  splitIndex?: number;
}

export interface ReceiptAdvance {
  /** The "AD" number. */
  numero: string;
  importe: number;
  at: string;
  /** "B001-12". Absent, like `fiscal`, if the shop issued no document for it, or hasn't yet. */
  comprobante?: string;
  fiscal?: Pick<ReceiptFiscal, 'tipo' | 'serie' | 'numero' | 'status'>;
}

export interface ReceiptTransfer {
  transferId: string;
  folio: string;
  from: string;
  to: string;
  /** Sums of the lines. */
  quantity: number;
  receivedQuantity: number;
  lines: (Pick<TransferLine, 'productId' | 'quantity' | 'mermaQuantity'> & { receivedQuantity: number })[];
  status: TransferStatus;
}

export interface ReceiptReturn
  extends Pick<
    SaleReturnReadModel,
    'returnId' | 'documentNumber' | 'reasonCode' | 'refunds' | 'restockingFee' | 'storeCreditVoucher'
  > {
  date: string;
  total: number;
  /** The single refund of older records. */
  refundMethod?: string;
  refundAmount: number;
  aplicadoAVenta?: SaleLink;
  creditNotes: ReceiptCreditNote[];
  items: { name: string; unitCode: string; quantity: number; credit: number }[];
}

export interface PurchaseReceipt extends Receipt {
  kind: 'compra';
  status: PurchaseStatus;
  /** The supplier. */
  party: string;
  supplierId?: string;
  supplierTaxId?: string;
  supplierPhone?: string;
  /** The supplier's number on the delivery. */
  documentNumber?: string;
  /** The supplier's invoice, unless it was cancelled. */
  invoiceId?: string;
  invoiceLabel?: string;
  purchaseOrderId?: string;
  purchaseOrderNumber?: string;
  locationName?: string;
  lines: PurchaseReceiptLine[];
  payments: [];
  corrections: {
    productName: string;
    previousQuantity: number;
    newQuantity: number;
    reason: string;
    correctedByName: string;
    correctedAt: string;
  }[];
}

export interface PurchaseReceiptLine
  extends Pick<
    PurchaseItem,
    | 'productId'
    | 'sku'
    | 'name'
    | 'quantity'
    | 'unitCode'
    | 'baseUnitCode'
    | 'conversionFactor'
    | 'lineTotal'
    | 'taxRate'
    | 'lotCode'
    | 'expiresAt'
    | 'serialNumbers'
  > {
  /** The line's total divided by its quantity. */
  unitPrice: number;
  /** Only if the goods of a delivery went to more than one place. */
  storedIn?: string;
}
