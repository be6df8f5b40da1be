import { formatoPrecio } from '../../core/domain/catalogue/product-model';
import { unitLabel as catalogueName } from '../../core/domain/catalogue/unit-catalog';
import { roundMoney, roundTo, sumMoney } from '../../core/domain/rounding';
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

export interface PrintLine {
  name: string;
  quantity: number;
  unitCode?: string;
  unitPrice: number;
  lineTotal: number;
  /** Per unit, like the prices beside it. */
  promotionDiscount?: number;
  promotionBasePrice?: number;
  listUnitPrice?: number;
  /** A fraction: 0.18. */
  taxRate?: number;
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

/**
 * What one unit cost before its promotion. Older lines only tell the discount, to the cent, though a combo's unit price
 * has fractions of one: there the price before is the nearest whole cent.
 */
export function priceBeforePromotion({ unitPrice, promotionDiscount = 0, promotionBasePrice }: PrintLine) {
  if (promotionBasePrice !== undefined) return promotionBasePrice;
  const before = unitPrice + promotionDiscount;
  // Half a cent goes down: the discount was rounded up.
  return roundMoney(promotionDiscount) === promotionDiscount ? roundMoney(before - 0.00005) : before;
}

/** Where a shop's prices lack the IGV, a line's total has it all the same. */
const withIgv = ({ quantity, unitPrice, lineTotal, taxRate = 0 }: PrintLine, price: number) =>
  lineTotal > quantity * unitPrice * (1 + taxRate / 2) ? price * (1 + taxRate) : price;

/** A price typed over the promotion's may have taken it back. */
export const gotPromotion = (line: PrintLine) =>
  Boolean(line.promotionDiscount) && line.unitPrice < priceBeforePromotion(line);

/** The unit price from which a discount came off; a promotion comes before what somebody took off the list price. */
function priceBeforeDiscount(line: PrintLine, typedPriceIsThePrice: boolean) {
  if (gotPromotion(line)) return priceBeforePromotion(line);
  const { unitPrice, listUnitPrice = 0 } = line;
  return !typedPriceIsThePrice && unitPrice < listUnitPrice ? listUnitPrice : undefined;
}

/** The discount of the whole line: quantity × price less the discount is what was charged. */
export function descuentoDeLinea(line: PrintLine, typedPriceIsThePrice = false) {
  const before = priceBeforeDiscount(line, typedPriceIsThePrice);
  if (before === undefined) return undefined;
  const percentage = Math.round(((before - line.unitPrice) / before) * 100);
  return {
    label: line.promotionDiscount ? 'Descuento' : `Descuento ${percentage}%`,
    amount: roundMoney(withIgv(line, before) * line.quantity - line.lineTotal),
  };
}

/** A line before its discount, with the discount beside it, so that the rows add up to what was charged. */
export function printedLine(line: PrintLine, typedPriceIsThePrice = false) {
  const { quantity, lineTotal } = line;
  const discount = descuentoDeLinea(line, typedPriceIsThePrice);
  const gross = roundMoney(lineTotal + (discount?.amount ?? 0));
  const price = roundTo(withIgv(line, priceBeforeDiscount(line, typedPriceIsThePrice) ?? line.unitPrice), 4);
  // A line may have been sold at an amount of its own.
  const multiplies = !(quantity > 0) || roundMoney(price * quantity) === gross;
  return { gross, unitPrice: multiplies ? price : roundTo(gross / quantity, 4), discount };
}

/** What the customer saved by promotions, beyond it nothing that somebody took off; less than a cent is nothing. */
export const promotionSavings = (lines: readonly PrintLine[]) =>
  sumMoney(
    lines.map((line) => {
      const { quantity, unitPrice, promotionDiscount, listUnitPrice = unitPrice } = line;
      if (!promotionDiscount) return 0;
      const own = descuentoDeLinea(line)?.amount ?? 0;
      return unitPrice < listUnitPrice ? Math.min(own, roundMoney(withIgv(line, promotionDiscount) * quantity)) : own;
    }),
  );

/** The logo is the one text of a record inside an attribute: anything but plain Base64 of a picture stays out. */
export const printableLogo = (logo: string | undefined) =>
  logo && /^data:image\/(png|jpeg);base64,[A-Za-z0-9+/]+={0,2}$/.test(logo) ? logo : undefined;

/** "Miraflores - Lima - Lima" */
export const districtText = ({ distrito, provincia, departamento }: NonNullable<ReceiptPrintDoc['entrega']>) =>
  [distrito, provincia, departamento].filter(Boolean).join(' - ');

export const withoutProtocol = (link: string) => link.replace(/^https?:\/\//, '');
