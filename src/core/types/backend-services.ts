import type { FiscalDocumentKind } from './fiscal';
import type { AvisoYape } from './yape';

/* What the company's backend answers to the small questions that need the internet. */

/** A series that the invoicing service issues documents in. */
export interface FiscalSeriesDeclared {
  serie: string;
  /** "boleta", "factura", "nota_credito", or a kind that the terminal doesn't number. */
  tipo: FiscalDocumentKind | (string & {});
  /** The last number issued. */
  ultimoNumero: number;
}

/** A place of business as the tax authority lists it; "0000" is the principal one. */
export interface FiscalEstablishment {
  codigo: string;
  alias?: string;
  direccion?: string;
  ubigeo?: string;
  es_principal?: boolean;
}

/** The registry hasn't answered yet, or couldn't. */
export interface LookupPending {
  estado: 'pendiente' | 'procesando' | 'error';
}

export interface RucData {
  razonSocial: string;
  direccion?: string;
  ubigeo?: string;
}

export interface DniData {
  nombre: string;
}

export type PortalOpened = { ok: true; usuario?: string } | { ok: false; error: string };

/** A code that is typed once into the phone that receives a site's Yape notices, to connect it. */
export interface YapePairingCode {
  codigo: string;
  expiraAt: string;
}

export interface YapePhone {
  dispositivoId: string;
  conectadoAt: string;
  /** Absent while the phone has never reported. */
  ultimoLatidoAt?: string;
  /** Notices that the phone hasn't sent yet. */
  pendientes: number;
}

export interface YapeNotices {
  avisos: AvisoYape[];
  celular?: Pick<YapePhone, 'ultimoLatidoAt'> | null;
}

export interface MasterCatalogueState {
  /** Cards in the terminal's own copy. */
  fichas: number;
  /** When a download last reached the end. */
  sincronizadoEn: string | null;
  /** Who answers questions about barcodes: the terminal's own copy, or the backend as long as there is no copy. */
  modo: 'local' | 'servidor';
}
