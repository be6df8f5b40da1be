/*
 * Turns clock events into work sessions and measures how late a clock-in was. The pairing makes
 * one pass over the events, with a map from session id to the row being built. Lateness is
 * computed in local minutes since midnight, from the day and time that enZona gives, and
 * textoTardanza words the result.
 */
import type { WorkSessionRow } from '../../types/attendance';
import type { DomainEvent } from '../../types/events';
import type { DiaSemana, Horario, Turno } from '../../types/schedules';
import { roundTo } from '../rounding';
import { newestFirst } from '../text';
import { enZona, ZONA_POR_DEFECTO } from './schedules';

/** What either attendance event may carry; other tills leave some of it out, or say null. */
interface ClockPayload {
  workSessionId?: string;
  cashierId?: string | null;
  name?: string | null;
  clockInAt?: string;
  clockOutAt?: string;
  origen?: string;
}

const minutesBetween = (from: string, to: string) => roundTo((Date.parse(to) - Date.parse(from)) / 60_000, 0);

/** Pairs clock-ins with clock-outs, given in time order; the newest work session comes first. */
export function emparejarJornadas(events: readonly Pick<DomainEvent, 'type' | 'payload'>[]): WorkSessionRow[] {
  const sessions = new Map<string, WorkSessionRow>();
  for (const { type, payload } of events) {
    const { workSessionId, cashierId, name, clockInAt, clockOutAt, origen }: ClockPayload = payload ?? {};
    // Events without a session id cannot be paired, and an absent payload ends here too.
    if (!workSessionId) continue;
    if (type === 'WorkerClockedIn' && clockInAt) {
      // Any origin other than "celular", including none, is recorded as "caja".
      const from = origen === 'celular' ? 'celular' : 'caja';
      const worker = { cashierId: cashierId ?? '', name: name ?? '' };
      sessions.set(workSessionId, { workSessionId, ...worker, clockInAt, origen: from });
    }
    // Looked up after the clock-in branch, so a clock-out without an earlier clock-in finds
    // nothing and is dropped. The row in the map is changed in place, so the last clock-out wins.
    const session = sessions.get(workSessionId);
    if (type === 'WorkerClockedOut' && clockOutAt && session) {
      session.clockOutAt = clockOutAt;
      session.durationMin = minutesBetween(session.clockInAt, clockOutAt);
    }
  }
  return [...sessions.values()].sort(newestFirst('clockInAt'));
}

/**
 * Needs "HH:MM" with a two-digit hour, since it cuts at fixed positions: "22:00" gives 1320.
 */
const minutesOf = (hora: string) => Number(hora.slice(0, 2)) * 60 + Number(hora.slice(3));

/** How late a clock-in was for the shift it belongs to; undefined if the worker had no shift. */
export function puntualidad({
  horario,
  clockInAt,
  timeZone,
}: {
  horario: Horario | null | undefined;
  clockInAt: string;
  timeZone?: string | null;
}): { turno: Turno; minutosTarde: number } | undefined {
  if (!horario) return undefined;
  const { dia, minutos } = enZona(clockInAt, timeZone || ZONA_POR_DEFECTO);

  // Days run from 1, Monday, to 7, Sunday, so the day before Monday wraps to 7.
  const lastNight = horario[(dia === 1 ? 7 : dia - 1) as DiaSemana];
  if (lastNight) {
    const [start, end] = [minutesOf(lastNight.desde), minutesOf(lastNight.hasta)];
    // Last night's shift is tried before today's, or a 05:00 arrival would be measured against the
    // wrong day. For 22:00 to 06:00 that gives 1440 - 1320 + 300 = 420. The end minute still
    // belongs to the night.
    if (end <= start && minutos <= end) return { turno: lastNight, minutosTarde: 1440 - start + minutos };
  }
  const today = horario[dia];
  return today && { turno: today, minutosTarde: Math.max(0, minutos - minutesOf(today.desde)) };
}

/** "1 h 15 min tarde". */
export function textoTardanza(minutosTarde: number) {
  if (minutosTarde <= 0) return 'a tiempo';
  const hours = Math.floor(minutosTarde / 60);
  const minutes = minutosTarde % 60;
  return [hours && `${hours} h`, minutes && `${minutes} min`, 'tarde'].filter(Boolean).join(' ');
}
