import { countsBlind, withoutExpected } from '../../../../core/domain/cash/blind-count';
import type { CashSessionReadModel } from '../../../../core/types/cash';
import type { CashOperations } from '../../../../core/types/operations/cash';
import type { Asynchronous } from '../../../../core/types/operations/form';
import { registrarBorradoDeCarrito } from '../../../../core/use-cases/cash/cash-control';
import { getCashSessionLedger, listOpenCashSessionsOverview } from '../../../../core/use-cases/cash/cash-ledger';
import { addCashMovement } from '../../../../core/use-cases/cash/cash-movements';
import { closeCashSession, openCashSession } from '../../../../core/use-cases/cash/cash-sessions';
import { getEnvasesEnLaCalle } from '../../../../core/use-cases/cash/containers';
import { getVentasDelDia } from '../../../../core/use-cases/cash/ventas-del-dia';
import type { CoreService } from '../core-service';
import { actorQuery, command, confirmed, heavyActorQuery, signed, silent, storeRead } from '../forms';

export const cash = (service: CoreService): Asynchronous<CashOperations> => ({
  findOpenCashSession: storeRead(service, (store, tenantId) =>
    store.findOpenCashSessionByTerminal(tenantId, service.terminalId),
  ),
  openCashSession: command(service, openCashSession),
  addCashMovement: silent(async (movement) =>
    command(service, addCashMovement)(confirmed(service, movement, 'authorizedBy')),
  ),
  async closeCashSession(count) {
    const closed = await command(service, closeCashSession)(count);
    return (await visibleTo(service))(closed);
  },
  getCashSessionLedger: async (sessionId) =>
    getCashSessionLedger(service.requireContext(), { actor: service.actor, sessionId }),
  async listClosedCashSessions(sessionId) {
    const { readModelStore } = service.requireContext();
    const closed = sessionId
      ? await closedSession(service, sessionId)
      : await readModelStore.listClosedCashSessions(service.tenantId);
    return closed.map(await visibleTo(service));
  },
  async listOpenCashSessions() {
    const sessions = await listOpenCashSessionsOverview(service.requireContext(), { actor: service.actor });
    return sessions.map((open) => ({ ...open, terminalName: service.terminalLabel(open.session.terminalId) }));
  },
  async getVentasDelDia(period) {
    const day = await getVentasDelDia(service.requireContext(), { ...period, actor: service.actor });
    const terminals = day.turnos.map(({ session }) => session.terminalId);
    return { ...day, terminalNames: Object.fromEntries(terminals.map((id) => [id, service.terminalLabel(id)])) };
  },
  getControlDeCaja: heavyActorQuery(service, 'getControlDeCaja'),
  getEnvasesEnLaCalle: actorQuery(service, getEnvasesEnLaCalle),
  registrarBorradoCarrito: async (removal) =>
    registrarBorradoDeCarrito(service.requireContext(), {
      ...(await signed(service, removal)),
      locationId: service.locationId || undefined,
    }),
});

async function closedSession(service: CoreService, sessionId: string) {
  const session = await service.requireContext().readModelStore.getCashSessionById(sessionId);
  return session?.tenantId === service.tenantId && session.status === 'closed' ? [session] : [];
}

/** What the worker on shift may see of a closed session. */
async function visibleTo(service: CoreService): Promise<(session: CashSessionReadModel) => CashSessionReadModel> {
  const config = await service.requireContext().tenantConfigStore.getByTenantId(service.tenantId);
  return countsBlind(service.actor.role, config) ? withoutExpected : (session) => session;
}
