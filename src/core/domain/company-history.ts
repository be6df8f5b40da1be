import type { PullSyncState } from '../types/snapshot';
import { utcToZonedDay } from './calendar';

/** The message of a new till that hasn't received its company's whole history yet. Until then it charges nothing. */
export function awaitedHistory({ receiving, lastError }: Pick<PullSyncState, 'receiving' | 'lastError'>) {
  const { until } = receiving ?? {};
  if (!until && lastError) {
    return 'Esta terminal es nueva y necesita internet una vez, antes de su primera venta, para recibir los datos del negocio. Revisa la conexión en «Sincronización».';
  }
  const reached = until ? ` (va por el ${utcToZonedDay(until).split('-').reverse().join('/')})` : '';
  return `Esta terminal todavía está recibiendo los datos del negocio${reached}. Se podrá cobrar cuando termine.`;
}
