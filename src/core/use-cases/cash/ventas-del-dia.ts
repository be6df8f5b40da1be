import { buildCashMethodBreakdown } from '../../domain/cash/cash-breakdown';
import { buildCashSessionLedger } from '../../domain/cash/cash-ledger';
import { summarizeVentasDelDia } from '../../domain/cash/ventas-del-dia';
import { requireMinimumRole } from '../../domain/roles';
import { roundMoney } from '../../domain/rounding';
import type { Actor } from '../../types/actor';
import type { CashSessionReadModel, VentasDelDia } from '../../types/cash';
import type { CoreContext } from '../../types/context';
import type { PaymentMethod } from '../../types/tenant-config';

/** What the shifts opened from `from` on and before `to` sold, by method. */
export async function getVentasDelDia(
  core: CoreContext,
  { actor, from, to }: { actor: Actor; from: string; to: string },
): Promise<VentasDelDia> {
  requireMinimumRole(actor, 'supervisor');
  const { tenantId } = actor;
  const [sessions, returns, config] = await Promise.all([
    core.readModelStore.listCashSessionsSince(tenantId, from),
    core.readModelStore.listSaleReturnsBetween(tenantId, from, to),
    core.tenantConfigStore.getByTenantId(tenantId),
  ]);
  const methods = config?.paymentMethods ?? [];
  const opened = sessions.filter(({ openedAt }) => openedAt >= from && openedAt < to);
  const turnos = await Promise.all(opened.map((session) => salesOfShift(core, session, methods)));
  return summarizeVentasDelDia(turnos, methods, returns);
}

async function salesOfShift(core: CoreContext, session: CashSessionReadModel, methods: readonly PaymentMethod[]) {
  const sales = await core.readModelStore.findSalesByCashSession(session.tenantId, session.sessionId);
  const breakdown =
    session.breakdown ?? buildCashMethodBreakdown(session, methods, buildCashSessionLedger(session, { sales }));
  const porMetodo = breakdown
    .filter(({ salesTotal }) => salesTotal !== 0)
    .map(({ methodCode, salesTotal }) => ({ methodCode, amount: roundMoney(salesTotal) }));
  return {
    session,
    porMetodo,
    total: roundMoney(porMetodo.reduce((sum, { amount }) => sum + amount, 0)),
    ventas: sales.filter(({ status }) => status !== 'voided').length,
  };
}
