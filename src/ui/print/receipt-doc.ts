import { formatoPrecio } from '../../core/domain/catalogue/product-model';
import { unitLabel as catalogueName } from '../../core/domain/catalogue/unit-catalog';
import type { DiscountedLine } from '../../core/domain/sales/line-discounts';
import type { FiscalDocumentKind, FiscalDocumentStatus } from '../../core/types/fiscal';

/**
 * Everything that a receipt, a credit note or the document of an advance says on paper, ready to be read: the ticket and
 * the A4 sheet only decide where it stands. A missing block isn't printed.
 */
export interface ReceiptPrintDoc {
  /** The job's name in the print queue. */
  title: string;
  /** Currency symbol. */
  sym: string;
  /** The business. */
  headline: string;
  /** RUC, address; empty lines drop out. */
  headMeta?: string[];
  /** A PNG or JPEG data address. */
  logo?: string;
  /** Made while practising: worth nothing. */
  practica?: boolean;

  fiscal?: {
    tipo: FiscalDocumentKind;
    serie: string;
    numero: string;
    status: FiscalDocumentStatus;
    /** Where the customer reads the document. */
    publicUrl?: string;
  };
  /** Sold without a comprobante: no tax is shown. */
  notaVenta?: boolean;
  /** Takes the place of the fiscal title. */
  docTitle?: string;
  /** "Código de venta: V-01-000034". */
  metaLine: string;
  emision?: { fecha: string; moneda: string; condicionPago: string; caja?: string };
  anulacion?: { fecha: string; motivo: string; por?: string; estadoSunat?: string };
  cliente?: { nombre: string; doc?: string };
  /** The address printed for the customer. */
  entrega?: { direccion: string; distrito?: string; provincia?: string; departamento?: string };
  /** What a credit note changes. */
  modifica?: { tipo: string; numero: string; motivo?: string };

  lines: PrintLine[];
  /** The typed price is the price: no discount against the list is shown. */
  precioDigitadoEsElPrecio?: boolean;
  /** False hides every amount. */
  showAmounts?: boolean;
  /** Rows that lead from the sale's total to what is left to pay. */
  previos?: { label: string; value: string }[];
  total: number;
  payments?: { label: string; reference?: string; amount: number }[];
  /** Shown whenever it is there, also as 0.00. */
  change?: number;
  /** No subtotal, no IGV. */
  sinDesglose?: boolean;
  subtotal: number;
  taxTotal: number;

  avisosTitulo?: string;
  avisos?: PrintNotice[];
  avisosLineas?: PrintLine[];

  fiscalQrSvg?: string;
  /** Where the document can be looked up and downloaded. */
  consulta?: { svg?: string; enlace?: string };
}

export interface PrintLine extends DiscountedLine {
  name: string;
  unitCode?: string;
}

export interface PrintNotice {
  label: string;
  value: string;
  strong?: boolean;
}

export const TIPO_FISCAL: Readonly<Record<FiscalDocumentKind, string>> = {
  boleta: 'BOLETA DE VENTA ELECTRÓNICA',
  factura: 'FACTURA ELECTRÓNICA',
  nota_credito: 'NOTA DE CRÉDITO ELECTRÓNICA',
};

/** A ticket has no room for "Unidad". */
export const unitLabel = (code: string | undefined) =>
  !code || code === 'unit' ? 'un.' : catalogueName(code).toLowerCase();

export const moneyText = (sym: string, amount = 0) => `${sym} ${amount.toFixed(2)}`;
export const priceText = (sym: string, price: number) => `${sym} ${formatoPrecio(price)}`;

/** The logo is the one text of a record inside an attribute: anything but plain Base64 of a picture stays out. */
export const printableLogo = (logo: string | undefined) =>
  logo && /^data:image\/(png|jpeg);base64,[A-Za-z0-9+/]+={0,2}$/.test(logo) ? logo : undefined;

/** "Miraflores - Lima - Lima" */
export const districtText = ({ distrito, provincia, departamento }: NonNullable<ReceiptPrintDoc['entrega']>) =>
  [distrito, provincia, departamento].filter(Boolean).join(' - ');

export const withoutProtocol = (link: string) => link.replace(/^https?:\/\//, '');
