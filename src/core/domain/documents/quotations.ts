import type { QuotationReadModel, QuotationStatus } from '../../types/quotations';
import { DomainError } from '../domain-error';

export const DEFAULT_QUOTATION_VALIDITY_DAYS = 15;
const MAX_VALIDITY_DAYS = 365;

export function normalizeValidityDays(days: number | null | undefined) {
  if (days == null) return DEFAULT_QUOTATION_VALIDITY_DAYS;
  const whole = Math.trunc(days);
  if (!(days >= 0 && whole <= MAX_VALIDITY_DAYS)) {
    throw new DomainError('La validez de la cotización va de 0 a 365 días.');
  }
  return whole;
}

/** The status that a list shows. On its last valid day a quotation isn't expired yet. */
export const quotationView = (
  { status, expiresOn }: Pick<QuotationReadModel, 'status' | 'expiresOn'>,
  today: string,
): QuotationStatus | 'expired' => (status === 'sent' && expiresOn < today ? 'expired' : status);

const FROZEN: Partial<Record<QuotationStatus, string>> = {
  accepted: 'El cliente ya aceptó esta cotización: para cambiarla, crea una nueva.',
  converted: 'Esta cotización ya se convirtió en venta.',
  cancelled: 'Esta cotización está cancelada.',
};

export function assertQuotationEditable({ status }: Pick<QuotationReadModel, 'status'>) {
  const refusal = FROZEN[status];
  if (refusal) throw new DomainError(refusal);
}

/** The fields that a step of a quotation changes; undefined if the step had been taken before. */
export type QuotationChange = Partial<QuotationReadModel> | undefined;

export function sendQuotation(quotation: QuotationReadModel, now: string): QuotationChange {
  if (quotation.status === 'sent') return undefined;
  assertQuotationEditable(quotation);
  return { status: 'sent', sentAt: now };
}

/** The business may still accept an offer that has expired, the customer can't. */
export function acceptQuotation(
  quotation: QuotationReadModel,
  by: 'business' | 'customer',
  now: string,
  today: string,
): QuotationChange {
  const { status } = quotation;
  if (status === 'accepted' || status === 'converted') return undefined;
  if (status === 'cancelled') assertQuotationEditable(quotation);
  if (status === 'draft') {
    throw new DomainError('Esta cotización todavía es un borrador: márcala como enviada primero.');
  }
  if (by === 'customer' && quotationView(quotation, today) === 'expired') {
    throw new DomainError('Esta cotización ya venció: pide una nueva a quien te la envió.');
  }
  return { status: 'accepted', acceptedAt: now, acceptedBy: by };
}

export function cancelQuotation(
  { status }: Pick<QuotationReadModel, 'status'>,
  reason: string | undefined,
  now: string,
): QuotationChange {
  if (status === 'cancelled') return undefined;
  if (status === 'converted') throw new DomainError('Esta cotización ya se convirtió en venta: anula la venta.');
  const cancelReason = reason?.trim().slice(0, 300);
  return { status: 'cancelled', cancelledAt: now, ...(cancelReason && { cancelReason }) };
}
