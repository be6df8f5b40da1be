import { addDays } from '../../../core/domain/calendar';

export type RestockPeriod = 'hoy' | 'semana' | 'mes';

export const RESTOCK_PERIODS: readonly { value: RestockPeriod; label: string }[] = [
  { value: 'hoy', label: 'Hoy' },
  { value: 'semana', label: '7 días' },
  { value: 'mes', label: 'Este mes' },
];

/** The first day of a period that ends today. */
export const firstDayOf = (period: RestockPeriod, today: string) =>
  period === 'mes' ? `${today.slice(0, 'YYYY-MM'.length)}-01` : addDays(today, period === 'hoy' ? 0 : -6);

/** "45 min", "1 h 05 min" */
export function duration(minutes: number) {
  const whole = Math.round(minutes);
  if (whole < 60) return `${whole} min`;
  return `${Math.floor(whole / 60)} h ${String(whole % 60).padStart(2, '0')} min`;
}
