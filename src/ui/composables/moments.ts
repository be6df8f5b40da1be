const clocks = new Map<string | undefined, Intl.DateTimeFormat>();

function clockOf(timeZone: string | undefined) {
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

/** A moment as people read it, "05/03/2025, 21:30"; on the machine's clock unless a zone is given. */
export function momento(instant: string | null | undefined, timeZone?: string) {
  if (!instant) return '—';
  const time = Date.parse(instant);
  return Number.isNaN(time) ? instant : clockOf(timeZone).format(time);
}

/** The day alone: "05/03/2025". */
export const diaDe = (instant: string | null | undefined) => momento(instant).split(',')[0] ?? '';

/** A day written "2025-03-05", as "05/03/2025". */
export const fecha = (day: string) => day.slice(0, 10).split('-').reverse().join('/');
