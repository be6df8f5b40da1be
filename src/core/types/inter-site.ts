import type { Actor, CommandBase } from './actor';

export type InterSiteSettlementMethod = 'efectivo' | 'transferencia' | 'yape' | 'mercaderia' | 'otro';

/** A payment from one site to another for goods, numbered "CL-…". It changes no till's cash. */
export interface InterSiteSettlement {
  tenantId: string;
  settlementId: string;
  number: string;
  /** Who pays: a site, or a location without site. */
  fromSiteId: string;
  toSiteId: string;
  amount: number;
  method: InterSiteSettlementMethod;
  /** "YYYY-MM-DD". */
  date: string;
  note?: string;
  createdBy: string;
  createdAt: string;
  status: 'active' | 'voided';
  voidedAt?: string;
  voidedBy?: string;
  voidReason?: string;
}

/** One transfer between two sites, valued at cost. */
export interface TrasladoValorizado {
  transferId: string;
  folio?: string;
  fecha: string;
  desde: string;
  hacia: string;
  enviado: number;
  recibido: number;
  merma: number;
  enCamino: number;
}

export interface InterSiteFlow {
  recibido: number;
  merma: number;
  enCamino: number;
}

export interface InterSitePairRow {
  sitioA: string;
  sitioB: string;
  nombreA: string;
  nombreB: string;
  aHaciaB: InterSiteFlow;
  bHaciaA: InterSiteFlow;
  /** Over all time. Above zero B owes A, below zero A owes B. */
  saldo: number;
  detalle: TrasladoValorizado[];
  compensaciones: InterSiteSettlement[];
  compensadoEnPeriodo: number;
}

/** What the other sites owe one site, and what it owes them. */
export interface PosicionDeLocal {
  siteId: string;
  nombre: string;
  leDeben: number;
  debe: number;
  neto: number;
}

/** Without both bounds: all time. The end is excluded. */
export interface InterSiteAccountQuery {
  actor: Actor;
  desde?: string;
  hasta?: string;
}

export interface RecordInterSiteSettlement
  extends CommandBase,
    Pick<InterSiteSettlement, 'fromSiteId' | 'toSiteId' | 'amount' | 'method' | 'note'> {
  terminalSeries: string;
  /** Absent: today. */
  date?: string;
}

export interface VoidInterSiteSettlement extends CommandBase {
  settlementId: string;
  reason: string;
}
