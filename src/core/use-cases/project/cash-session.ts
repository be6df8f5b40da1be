import type { CashMovementInput, CashSessionReadModel, MethodAmount } from '../../types/cash';
import { changes, type Projection, type Projector, read, type Shelf } from './projection';

const shelf: Shelf<CashSessionReadModel> = {
  id: 'sessionId',
  find: (store, id) => store.getCashSessionById(id),
  save: (store, session) => store.saveCashSession(session),
};

interface Opening {
  sessionId: string;
  openingAmount: number;
  openingAmounts: MethodAmount[];
  cashierId: string;
}

const opened: Projector = async (store, { tenantId, terminalId, deviceTs, payload }) => {
  const { sessionId, cashierId, openingAmount, openingAmounts } = read<Opening>(payload, {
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

const movementAdded: Projector = async (store, { tenantId, eventId, terminalId, actorId, deviceTs, payload }) => {
  const { sessionId, movement } = read<{ sessionId: string; movement: unknown }>(payload, { sessionId: 'text' });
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

type Closing = Pick<
  CashSessionReadModel,
  'expectedAmount' | 'countedAmount' | 'countedAmounts' | 'difference' | 'breakdown' | 'voidedSaleIds'
>;

export const cashSession: Projection = {
  CashSessionOpened: opened,
  CashMovementAdded: movementAdded,
  CashSessionClosed: changes<CashSessionReadModel, Closing>(
    shelf,
    { expectedAmount: 'number', countedAmount: 'number', breakdown: 'records' },
    (known, closing, { deviceTs, actorId }) => {
      const { expectedAmount, countedAmount, countedAmounts, difference, breakdown, voidedSaleIds } = closing;
      return {
        ...known,
        status: 'closed',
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
