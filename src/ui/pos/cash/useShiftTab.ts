import type { CashSessionReadModel } from '../../../core/types/cash';
import { useWorkerNames } from '../../composables/useOperatorName';
import { useTabActions } from '../../tabs/useTabActions';
import { shortDay } from './shift-dates';

/** Opens a shift's own tab, named after its close or, while it runs, after its till. */
export function useShiftTab() {
  const { nameOf } = useWorkerNames();
  const { openCierreDetalle } = useTabActions();
  return (session: CashSessionReadModel, terminalName?: string) => {
    const { sessionId, status, closedAt, cashierId } = session;
    const till = terminalName || nameOf(cashierId) || '—';
    openCierreDetalle(sessionId, {
      session,
      label: status === 'open' ? `Caja abierta · ${till}` : `Cierre ${shortDay(closedAt)}`,
    });
  };
}
