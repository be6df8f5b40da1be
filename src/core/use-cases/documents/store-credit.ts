import { computeStoreCreditBalance, computeStoreCreditBalances } from '../../domain/documents/store-credit';
import { roundMoney } from '../../domain/rounding';
import type { CommandBase } from '../../types/actor';
import type { CoreContext } from '../../types/context';
import type { StoreCreditMovement } from '../../types/customers';
import { newEvent } from '../frame';

type MovementFields = Omit<
  StoreCreditMovement,
  'tenantId' | 'movementId' | 'terminalId' | 'createdAt' | 'createdBy'
> & {
  /** Given if another terminal may write the same movement. With the same id, both count as one. */
  movementId?: string;
};

/** Builds a movement and its event. The command that needs them writes both together with its own records. */
export function buildStoreCreditMovement(
  core: CoreContext,
  { actor, terminalId }: Pick<CommandBase, 'actor' | 'terminalId'>,
  { movementId, customerId, voucherCode, type, amount, saleReturnId, saleId, note }: MovementFields,
) {
  const movement: StoreCreditMovement = {
    tenantId: actor.tenantId,
    movementId: movementId ?? core.idGenerator.nextId(),
    customerId,
    ...(voucherCode && { voucherCode }),
    type,
    amount: roundMoney(amount),
    ...(saleReturnId && { saleReturnId }),
    ...(saleId && { saleId }),
    note,
    terminalId,
    createdAt: core.clock.nowISO(),
    createdBy: actor.userId,
  };
  const event = newEvent(
    core,
    { actor, terminalId },
    {
      aggregateId: customerId,
      aggregateType: 'customer',
      type: 'StoreCreditMovementRecorded',
      payload: movement,
    },
  );
  return { movement, event };
}

/** The code printed on a voucher. Anybody who shows it may spend the voucher's balance. */
export const generateVoucherCode = (core: Pick<CoreContext, 'idGenerator'>) =>
  `V-${core.idGenerator
    .nextId()
    .replace(/[^A-Za-z0-9]/g, '')
    .slice(-8)
    .toUpperCase()}`;

/** The balance of one owner, which is a customer or a voucher. */
export const getStoreCreditBalance = async (core: CoreContext, tenantId: string, ownerId: string) =>
  computeStoreCreditBalance(await core.readModelStore.listStoreCreditMovements(tenantId, ownerId));

export const listStoreCreditBalances = async (core: CoreContext, tenantId: string) =>
  computeStoreCreditBalances(await core.readModelStore.listStoreCreditMovements(tenantId));

export const listStoreCreditMovements = (core: CoreContext, tenantId: string, ownerId?: string) =>
  core.readModelStore.listStoreCreditMovements(tenantId, ownerId);
