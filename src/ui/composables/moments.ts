import { DEFAULT_TIME_ZONE, utcToZonedDay } from '../../core/domain/calendar';
import { useTenantConfig } from './useTenantConfig';

/*
 * Moments and days as people read them. Screens, paper and SUNAT tell the same hour: the shop's, whatever zone the
 * machine is set to.
 */

const shopZone = () => useTenantConfig().config.value.timeZone || DEFAULT_TIME_ZONE;

const clocks = new Map<string, Intl.DateTimeFormat>();

function clockOf(timeZone: string) {
  let clock = clocks.get(timeZone);
  if (!clock) {
    clock = new Intl.DateTimeFormat('es-PE', {
      timeZone,
      day: '2-digit',
      month: '2-digit',
      year: 'numeric',
      hour: '2-digit',
      minute: '2-digit',
      hourCycle: 'h23',
    });
    clocks.set(timeZone, clock);
  }
  return clock;
}

/** "05/03/2025, 21:30" */
export function momento(instant: string | null | undefined) {
  if (!instant) return '—';
  const time = Date.parse(instant);
  return Number.isNaN(time) ? instant : clockOf(shopZone()).format(time);
}

/** Without the year, for what waits at the counter: "05/03, 21:30". */
export const momentoCorto = (instant: string | null | undefined) => momento(instant).replace(/\/\d{4},/, ',');

/** The day alone: "05/03/2025". */
export const diaDe = (instant: string | null | undefined) => momento(instant).split(',')[0] ?? '';

/** The same day as date fields give it, "2025-03-05": to filter by what the rows show. */
export const diaISO = (instant: string) => utcToZonedDay(instant, shopZone());

/** A day written "2025-03-05", as "05/03/2025". */
export const fecha = (day: string) => day.slice(0, 10).split('-').reverse().join('/');

/** The time of day alone: "21:30". */
export const horaDe = (instant: string | null | undefined) => momento(instant).split(', ')[1] ?? '';
