import type { CashMovementInput, CashSessionReadModel } from '../../types/cash';
import type { EventContents } from '../../types/event-contents';
import { changes, type Projection, type Projector, read, type Shelf } from './projection';

const shelf: Shelf<CashSessionReadModel> = {
  id: 'sessionId',
  find: (store, id) => store.getCashSessionById(id),
  save: (store, session) => store.saveCashSession(session),
};

type Told = EventContents['cash_session'];

const opened: Projector = async (store, { tenantId, terminalId, deviceTs, payload }) => {
  const { sessionId, cashierId, openingAmount, openingAmounts } = read<Told['CashSessionOpened']>(payload, {
    sessionId: 'text',
    openingAmount: 'number',
    openingAmounts: 'records',
    cashierId: 'text',
  });
  if (await store.getCashSessionById(sessionId)) return false;
  await store.saveCashSession({
    tenantId,
    sessionId,
    terminalId,
    cashierId,
    openedAt: deviceTs,
    openedAmount: openingAmount,
    ...(openingAmounts.length > 0 && { openedAmounts: openingAmounts }),
    status: 'open',
  });
  return true;
};

const movementAdded: Projector = async (store, event) => {
  const { tenantId, eventId, terminalId, actorId, deviceTs } = event;
  const { sessionId, movement } = read<Told['CashMovementAdded']>(event.payload, { sessionId: 'text' });
  await store.saveCashMovement({
    tenantId,
    movementId: eventId,
    sessionId,
    terminalId,
    ...read<CashMovementInput>(movement, { type: 'text', amount: 'number' }),
    createdAt: deviceTs,
    createdBy: actorId,
  });
  return true;
};

export const cashSession: Projection<'cash_session'> = {
  CashSessionOpened: opened,
  CashMovementAdded: movementAdded,
  CashSessionClosed: changes(
    shelf,
    { expectedAmount: 'number', countedAmount: 'number', breakdown: 'records' },
    (known, closing, { deviceTs, actorId }) => {
      const { expectedAmount, countedAmount, countedAmounts, difference, breakdown, voidedSaleIds } = closing;
      return {
        ...known,
        status: 'closed' as const,
        closedAt: deviceTs,
        expectedAmount,
        countedAmount,
        countedAmounts,
        difference,
        breakdown,
        closedBy: actorId,
        ...(voidedSaleIds && { voidedSaleIds }),
      };
    },
  ),
};
