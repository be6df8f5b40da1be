import type { PurchaseDocumentType } from '../../types/purchases';
import type { TaxRegime } from '../../types/tenant-config';
import { igvCreditActiveFor } from '../tax';

/** What the supplier's paper means for numbering and tax. */
const DOCUMENTS: Record<PurchaseDocumentType, { label: string; numbered: boolean; givesCredit: boolean }> = {
  factura: { label: 'Factura', numbered: true, givesCredit: true },
  boleta: { label: 'Boleta', numbered: true, givesCredit: false },
  nota_venta: { label: 'Nota de venta', numbered: false, givesCredit: false },
  sin_documento: { label: 'Sin documento', numbered: false, givesCredit: false },
};

const rowOf = (documentType: string) =>
  Object.hasOwn(DOCUMENTS, documentType) ? DOCUMENTS[documentType as PurchaseDocumentType] : undefined;

export const exigeNumeracion = (documentType: PurchaseDocumentType) => rowOf(documentType)?.numbered ?? false;
export const daCreditoFiscal = (documentType: PurchaseDocumentType) => rowOf(documentType)?.givesCredit ?? false;
export const etiquetaDocumento = (documentType: string) => rowOf(documentType)?.label;

/**
 * The rate of the IGV that isn't part of a purchase's cost. It is 0 if the business doesn't get the IGV back, since
 * then all of it is a cost.
 */
export const tasaIgvEfectiva = (rate: number, documentType: PurchaseDocumentType | undefined, creditActive: boolean) =>
  creditActive && daCreditoFiscal(documentType ?? 'factura') ? rate : 0;

/** Whether the business gets back the IGV on a supplier's document. A document without a type is a factura. */
export const givesIgvCredit = (documentType: PurchaseDocumentType | undefined, regime?: TaxRegime) =>
  igvCreditActiveFor(regime) && daCreditoFiscal(documentType ?? 'factura');
