import type { FiscalDocumentKind, FiscalDocumentStatus } from './fiscal';
import type { AskedByScreen } from './report-questions';

/** "sin_comprobante": the customer wanted none; "sin_numero": the till had no series to number it. */
export type ComprobanteKind = FiscalDocumentKind | 'sin_comprobante' | 'sin_numero';

/** One document that the business issued or should have issued. */
export interface ComprobanteRow {
  fecha: string;
  tipo: ComprobanteKind;
  /** Empty without a fiscal document. */
  numero: string;
  numeroInterno?: string;
  cliente?: string;
  docCliente?: string;
  base: number;
  igv: number;
  total: number;
  estado?: FiscalDocumentStatus;
  /** False for a document that doesn't count: voided, or rejected by the tax authority. */
  suma: boolean;
  saleId: string;
  returnId?: string;
  adelanto?: true;
}

export interface ComprobanteSums {
  cantidad: number;
  base: number;
  igv: number;
  total: number;
}

export interface ComprobantesReport {
  resumen: (ComprobanteSums & { tipo: ComprobanteKind })[];
  /** The sums after subtracting the credit notes. */
  neto: ComprobanteSums;
  noValidos: { cantidad: number; total: number };
  /** The newest first. */
  filas: ComprobanteRow[];
  /** How many older documents are in the sums but not in the rows, because the period has too many to list them all. */
  noListadas?: number;
  /**
   * Numbers that more than one document has. A till that works on from an old copy of its data gives some numbers out
   * again.
   */
  repetidos?: string[];
}

/** The period begins at the instant `from` and ends just before `to`. A bound that is absent doesn't limit it. */
export interface ComprobantesRequest extends AskedByScreen {
  from?: string;
  to?: string;
  locationId?: string;
}
