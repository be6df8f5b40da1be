import { countedCash, expectedCash } from '../../domain/cash/cash-breakdown';
import {
  closeCashSessionModel,
  countedCashMethod,
  declaredAmounts,
  openCashSessionModel,
} from '../../domain/cash/cash-sessions';
import { DomainError } from '../../domain/domain-error';
import { buildCashDiscrepancyNotification } from '../../domain/notifications';
import { requireMinimumRole, requireSell } from '../../domain/roles';
import type { CommandBase } from '../../types/actor';
import type { CashSessionReadModel, CloseCashSessionCommand, OpenCashSessionCommand } from '../../types/cash';
import type { CoreContext } from '../../types/context';
import type { EventContents } from '../../types/event-contents';
import { newEvent, record, runCommand } from '../frame';
import { raiseNotification } from '../notifications';
import { storedConfig } from '../settings/tenant-config';
import { ownCashSession, sessionFigures } from './cash-ledger';

/** The event gets the time of the record, since other terminals take the time of an opening or a close from it. */
const sessionEvent = <Type extends 'CashSessionOpened' | 'CashSessionClosed'>(
  core: CoreContext,
  command: CommandBase,
  type: Type,
  at: string,
  payload: EventContents['cash_session'][Type],
) => ({
  ...newEvent(core, command, { aggregateId: payload.sessionId, aggregateType: 'cash_session', type, payload }),
  deviceTs: at,
});

/** Opens the terminal's till with the money that is in it. A terminal has at most one open session. */
export function openCashSession(core: CoreContext, command: OpenCashSessionCommand) {
  return runCommand(core, 'cash.open_session', command, async () => {
    const { actor, terminalId } = command;
    const { tenantId, userId: cashierId } = actor;
    requireSell(actor);
    if (await core.readModelStore.findOpenCashSessionByTerminal(tenantId, terminalId)) {
      throw new DomainError('Esta caja ya está abierta.');
    }
    const methods = (await core.tenantConfigStore.getByTenantId(tenantId))?.paymentMethods ?? [];
    const openings = declaredAmounts(methods, command.openingAmount, command.openingAmounts, 'apertura');
    const drawer = openings.find(({ methodCode }) => methodCode === countedCashMethod(methods)?.code);

    const sessionId = core.idGenerator.nextId();
    const openedAt = core.clock.nowISO();
    const session: CashSessionReadModel = {
      ...openCashSessionModel(
        { tenantId, sessionId, terminalId, cashierId, openedAt },
        drawer?.amount ?? command.openingAmount,
      ),
      ...(openings.length > 0 && { openedAmounts: openings }),
    };
    const event = sessionEvent(core, command, 'CashSessionOpened', openedAt, {
      sessionId,
      openingAmount: session.openedAmount,
      openingAmounts: openings,
      cashierId,
    });
    await record(core, [event], () => core.readModelStore.saveCashSession(session));
    return session;
  });
}

/** Ends a shift. What was counted is compared with what its records say, and the result doesn't change afterwards. */
export function closeCashSession(core: CoreContext, command: CloseCashSessionCommand) {
  return runCommand(core, 'cash.close_session', command, async () => {
    const { actor, terminalId, sessionId } = command;
    const { tenantId, userId } = actor;
    requireSell(actor);
    const { paymentMethods } = await storedConfig(core, tenantId);
    await core.lockManager.acquireLocks([
      `cash_session:${tenantId}:${sessionId}`,
      `terminal_open_cash:${tenantId}:${terminalId}`,
    ]);
    const session = await ownCashSession(core, sessionId, actor);
    if (session.status !== 'open') {
      throw new DomainError('Ese turno de caja ya está cerrado.', 'cash_session_closed');
    }
    if (session.cashierId !== userId) requireMinimumRole(actor, 'supervisor');

    const countedAmounts = declaredAmounts(paymentMethods, command.countedAmount, command.countedAmounts, 'arqueo');
    const { breakdown, voidedSaleIds } = await sessionFigures(core, session, paymentMethods, countedAmounts);
    const closedAt = core.clock.nowISO();
    const closed: CashSessionReadModel = {
      ...closeCashSessionModel(
        session,
        expectedCash(breakdown),
        countedCash(breakdown, command.countedAmount),
        closedAt,
        breakdown,
      ),
      countedAmounts,
      closedBy: userId,
      voidedSaleIds,
    };
    const { expectedAmount, countedAmount, difference = 0 } = closed;
    const event = sessionEvent(core, command, 'CashSessionClosed', closedAt, {
      sessionId,
      expectedAmount,
      countedAmount,
      countedAmounts,
      difference,
      breakdown,
      voidedSaleIds,
    });
    await record(core, [event], () => core.readModelStore.saveCashSession(closed));
    const notice = buildCashDiscrepancyNotification(tenantId, { ...session, difference }, closedAt);
    await raiseNotification(core, actor, terminalId, notice);
    return closed;
  });
}
