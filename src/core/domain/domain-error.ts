/** Failures to which the window or a caller reacts in a way of its own. */
export type ErrorCode =
  | 'insufficient_permissions'
  | 'location_forbidden'
  | 'operation_id_conflict'
  | 'authorization_required'
  | 'cash_session_closed'
  | 'insufficient_stock'
  | 'price_authorization_required';

/** A business rule's refusal, in words meant for the person at the till. */
export class DomainError extends Error {
  override readonly name = 'DomainError';
  readonly code?: ErrorCode;

  constructor(message: string, code?: ErrorCode) {
    super(message);
    if (code) this.code = code;
  }
}
