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
  /** Credit notes taken off. */
  neto: ComprobanteSums;
  noValidos: { cantidad: number; total: number };
  /** The newest first. */
  filas: ComprobanteRow[];
  /** How many older documents the sums count, but the rows leave out: of a period so long that no window lists them all. */
  noListadas?: number;
  /** Numbers that more than one document has: a till that went on from an old copy gave them out again. */
  repetidos?: string[];
}

/** Instants; a missing bound is open, the upper one excluded. */
export interface ComprobantesRequest extends AskedByScreen {
  from?: string;
  to?: string;
  locationId?: string;
}
