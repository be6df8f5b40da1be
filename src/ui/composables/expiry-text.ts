import { daysBetween } from '../../core/domain/calendar';
import { fecha } from './moments';

/** From here on a date asks for attention, in days. */
const SOON = 7;

/** Expiries are days of the calendar; what follows the date in a stored value says nothing. */
const isDated = (value: string) => /^\d{4}-\d{2}-\d{2}/.test(value);

/** "05/03/2026"; what is no date stays as it was written. */
export const formatFechaVencimiento = (value: string | null | undefined) =>
  value ? (isDated(value) ? fecha(value) : value) : '—';

/** Days still to go, below zero once expired. Today is the day in UTC, as where the core counts expiries. */
export function diasParaVencer(value: string | null | undefined, now = new Date().toISOString()) {
  if (!value || !isDated(value)) return undefined;
  const days = daysBetween(now.slice(0, 10), value.slice(0, 10));
  return Number.isNaN(days) ? undefined : days;
}

/** "en 5 días", "vence hoy", "venció ayer"; `conVerbo`: "vence en 5 días", where no column says so. */
export function cuantoFaltaParaVencer(value: string | null | undefined, { conVerbo = false } = {}) {
  const days = diasParaVencer(value);
  if (days === undefined) return '';
  if (days < -1) return `venció hace ${-days} días`;
  if (days === -1) return 'venció ayer';
  if (days === 0) return 'vence hoy';
  if (days === 1) return 'vence mañana';
  return `${conVerbo ? 'vence ' : ''}en ${days} días`;
}

export function urgenciaDeVencimiento(value: string | null | undefined): 'vencido' | 'pronto' | 'ok' {
  const days = diasParaVencer(value);
  if (days === undefined || days > SOON) return 'ok';
  return days < 0 ? 'vencido' : 'pronto';
}
