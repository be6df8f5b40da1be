import type { RoleCode } from '../../types/actor';
import type { DiaSemana, Horario, Turno } from '../../types/schedules';
import { DEFAULT_TIME_ZONE, localDayAndTime, utcToZonedDay } from '../calendar';

/** Minutes of tolerance around a schedule. */
export const MARGEN_HORARIO_MIN = 15;

export const ZONA_POR_DEFECTO = DEFAULT_TIME_ZONE;

export const NOMBRE_DIA: Readonly<Record<DiaSemana, string>> = {
  1: 'lunes',
  2: 'martes',
  3: 'miércoles',
  4: 'jueves',
  5: 'viernes',
  6: 'sábado',
  7: 'domingo',
};

export const DIAS_SEMANA: readonly DiaSemana[] = [1, 2, 3, 4, 5, 6, 7];

/** Supervisors and administrators have no schedule. */
export const rolConHorario = (role: RoleCode | string) => role === 'stocker' || role === 'cashier';

/** "08:00" becomes "8:00". */
export const horaLegible = (hora: string) => hora.replace(/^0(?=\d)/, '');

/** "8:00 a 17:30". */
export const textoTurno = ({ desde, hasta }: Turno) => `${horaLegible(desde)} a ${horaLegible(hasta)}`;

const turnosDe = (horario: Horario) =>
  DIAS_SEMANA.flatMap((dia) => {
    const turno = horario[dia];
    return turno ? [{ dia, ...turno }] : [];
  });

export const tieneHorario = (horario: Horario | null | undefined) => Boolean(horario && turnosDe(horario).length > 0);

const HORA = /^([01]\d|2[0-3]):[0-5]\d$/;

const esHora = (value: unknown): value is string => typeof value === 'string' && HORA.test(value);

function normalizarTurno(dia: DiaSemana, value: unknown): Turno {
  const { desde, hasta } = Object(value) as Record<string, unknown>;
  if (!esHora(desde) || !esHora(hasta)) {
    throw new Error(`El ${NOMBRE_DIA[dia]} tiene una hora inválida (usa HH:MM, p. ej. 08:00).`);
  }
  if (desde === hasta) throw new Error(`El ${NOMBRE_DIA[dia]} empieza y termina a la misma hora.`);
  return { desde, hasta };
}

/** A schedule as it is stored. The errors are meant for the person who typed it. */
export function normalizarHorario(value: unknown): Horario {
  if (value === undefined || value === null) return {};
  if (typeof value !== 'object' || Array.isArray(value)) throw new Error('El horario no tiene el formato esperado.');
  const horario: Horario = {};
  for (const [key, turno] of Object.entries(value)) {
    const dia = DIAS_SEMANA.find((weekday) => weekday === Number(key));
    if (!dia) throw new Error(`Día inválido en el horario: «${key}».`);
    if (turno !== undefined && turno !== null) horario[dia] = normalizarTurno(dia, turno);
  }
  return horario;
}

/** An instant on the wall clock of a zone. */
export function enZona(instant: Date | string, timeZone: string) {
  const iso = typeof instant === 'string' ? instant : instant.toISOString();
  const { weekday, minutes } = localDayAndTime(iso, timeZone);
  return { dia: (weekday || 7) as DiaSemana, minutos: minutes, fecha: utcToZonedDay(iso, timeZone) };
}

/** "lunes a viernes, 8:00 a 17:00", or day by day when the hours differ. */
export function resumenHorario(horario: Horario | null | undefined) {
  const turnos = turnosDe(horario ?? {});
  const [first] = turnos;
  const last = turnos.at(-1);
  if (!first || !last) return 'Sin horario';

  const consecutive = last.dia - first.dia === turnos.length - 1;
  if (consecutive && turnos.every((turno) => turno.desde === first.desde && turno.hasta === first.hasta)) {
    const dias = first === last ? NOMBRE_DIA[first.dia] : `${NOMBRE_DIA[first.dia]} a ${NOMBRE_DIA[last.dia]}`;
    return `${dias}, ${textoTurno(first)}`;
  }
  return turnos.map((turno) => `${NOMBRE_DIA[turno.dia].slice(0, 3)} ${textoTurno(turno)}`).join(' · ');
}

/** The workers who may operate at a site; a worker tied to no location works at all of them. */
export function trabajadoresDelLocal<Worker extends { locationIds: readonly string[] }>(
  workers: readonly Worker[],
  siteId: string | null | undefined,
  siteOfLocation: (locationId: string) => string,
) {
  if (!siteId) return [...workers];
  return workers.filter(
    ({ locationIds }) => locationIds.length === 0 || locationIds.some((id) => siteOfLocation(id) === siteId),
  );
}
