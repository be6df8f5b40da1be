import { buildControlDeCaja, isRemovalKind } from '../../domain/cash/cash-control';
import { isCashMethod } from '../../domain/cash/cash-sessions';
import { requireMinimumRole } from '../../domain/roles';
import { roundMoney } from '../../domain/rounding';
import type { Actor } from '../../types/actor';
import type { RegistrarBorradoCommand } from '../../types/cash';
import type { CoreContext } from '../../types/context';
import { runCommand } from '../frame';

/** Notes what was taken out of a cart, for the report at this terminal. The other terminals aren't told. */
export function registrarBorradoDeCarrito(core: CoreContext, command: RegistrarBorradoCommand) {
  return runCommand(core, null, command, async () => {
    const { actor, terminalId, locationId, kind, afterCobro, lines } = command;
    if (!isRemovalKind(kind)) return;
    await core.readModelStore.saveCartRemoval({
      removalId: core.idGenerator.nextId(),
      tenantId: actor.tenantId,
      at: core.clock.nowISO(),
      cashierId: actor.userId,
      terminalId,
      ...(locationId && { locationId }),
      kind,
      afterCobro,
      lines,
      amount: roundMoney(lines.reduce((sum, { amount }) => sum + amount, 0)),
    });
  });
}

/** What each cashier took out of sales, for their supervisor: goods, parts of the price, money. */
export async function getControlDeCaja(
  core: CoreContext,
  { actor, from, to }: { actor: Actor; from?: string; to?: string },
) {
  requireMinimumRole(actor, 'supervisor');
  const { tenantId } = actor;
  const store = core.readModelStore;
  const [sold, voided, returns, sessions, removals, config] = await Promise.all([
    store.listSalesBetween(tenantId, from ?? '', to),
    store.listVoidedSales(tenantId),
    store.listSaleReturnsBetween(tenantId, from ?? '', to),
    from ? store.listCashSessionsSince(tenantId, from) : store.listClosedCashSessions(tenantId),
    store.listCartRemovals(tenantId, from, to),
    core.tenantConfigStore.getByTenantId(tenantId),
  ]);
  /** A sale voided in the period may have been made long before it. */
  const soldBefore = voided.filter(({ createdAt }) => from !== undefined && createdAt < from);
  const isCash = (code: string) => {
    const method = config?.paymentMethods.find((known) => known.code === code);
    return method ? isCashMethod(method) : code === 'cash';
  };
  return buildControlDeCaja({ from, to, sales: [...soldBefore, ...sold], returns, sessions, removals, isCash });
}
