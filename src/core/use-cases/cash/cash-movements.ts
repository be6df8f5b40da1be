import {
  admiteMovimiento,
  applyCashMovement,
  defaultCashMethod,
  exceedsMovementLimit,
} from '../../domain/cash/cash-sessions';
import { envaseDelMovimiento, montoDelEnvase, tiposDeEnvase } from '../../domain/cash/containers';
import { DomainError } from '../../domain/domain-error';
import { optionalText } from '../../domain/required-text';
import { requireSell, roleAtLeast } from '../../domain/roles';
import { roundMoney } from '../../domain/rounding';
import type { CommandBase } from '../../types/actor';
import type { AllFields } from '../../types/all-fields';
import type { AddCashMovementCommand, CashMovement, CashMovementInput } from '../../types/cash';
import type { CoreContext } from '../../types/context';
import type { PaymentMethod, TenantConfig } from '../../types/tenant-config';
import { newEvent, record, runCommand } from '../frame';
import { storedConfig } from '../settings/tenant-config';
import { assertOutflowFits, ownCashSession } from './cash-ledger';

/** Money put into the till or taken out of it, other than for a sale, a debt or a supplier. */
export function addCashMovement(core: CoreContext, command: AddCashMovementCommand) {
  return runCommand(core, 'cash.add_movement', command, async () => {
    const { actor, sessionId, authorizedBy } = command;
    requireSell(actor);
    const session = await ownCashSession(core, sessionId, actor);
    const config = await storedConfig(core, actor.tenantId);
    const movement = asStored(command.movement, config);
    applyCashMovement(session, movement);

    if (movement.methodCode) {
      const method = movementMethod(movement, config.paymentMethods);
      if (movement.type === 'out') {
        const mayTakeAll = authorizedBy || roleAtLeast(actor, 'supervisor');
        if (!mayTakeAll && exceedsMovementLimit(method, movement.amount)) {
          throw new DomainError(
            `Sacar más de ${method.movementLimit} en ${method.label} necesita autorización de un supervisor.`,
            'authorization_required',
          );
        }
        await assertOutflowFits(core, session, method, movement.amount, actor, authorizedBy);
      }
    }

    const added = buildCashMovement(core, command, sessionId, movement, authorizedBy);
    await record(core, [added.event], () => core.readModelStore.saveCashMovement(added.movement));
    return session;
  });
}

/** Builds a movement and its event. The command that needs them writes both together with its own records. */
export function buildCashMovement(
  core: CoreContext,
  { actor, terminalId }: Pick<CommandBase, 'actor' | 'terminalId'>,
  sessionId: string,
  given: CashMovementInput,
  authorizedBy?: string,
) {
  const event = newEvent(
    core,
    { actor, terminalId },
    {
      aggregateId: sessionId,
      aggregateType: 'cash_session',
      type: 'CashMovementAdded',
      payload: { sessionId, movement: given, ...(authorizedBy && { authorizedBy }) },
    },
  );
  const movement: CashMovement = {
    tenantId: actor.tenantId,
    movementId: event.eventId,
    sessionId,
    terminalId,
    ...given,
    createdAt: event.deviceTs,
    createdBy: actor.userId,
  };
  return { movement, event };
}

/**
 * The movement as it is stored. The deposit for containers is worked out from their type, not taken from the window.
 */
function asStored(given: CashMovementInput, config: TenantConfig): AllFields<CashMovementInput> {
  const envase = given.concept === 'envases' ? envaseDelMovimiento(tiposDeEnvase(config), given.envase) : undefined;
  const methodCode = optionalText(given.methodCode) ?? defaultCashMethod(config.paymentMethods)?.code;
  const reference = optionalText(given.reference);
  const reason = given.reason.trim();
  return {
    type: given.type,
    amount: envase ? montoDelEnvase(envase) : roundMoney(given.amount),
    reason: reason || (envase ? `Envases: ${envase.quantity} × ${envase.label}` : ''),
    methodCode,
    reference,
    concept: envase && 'envases',
    envase,
  };
}

/** The payment method of the movement. A method that doesn't allow such a movement is refused. */
function movementMethod(
  { methodCode, type, concept, reference }: CashMovementInput,
  methods: readonly PaymentMethod[],
) {
  const method = methods.find(({ code }) => code === methodCode);
  if (!method) throw new DomainError('Método de pago no encontrado.');
  if (!admiteMovimiento(method, type, concept)) {
    throw new DomainError(
      type === 'out' && admiteMovimiento(method, 'in', concept)
        ? `La garantía de envases se devuelve en efectivo o Yape, no con ${method.label}.`
        : `No se pueden registrar movimientos de caja con ${method.label}.`,
    );
  }
  if (method.requiresReference && !reference) throw new DomainError(`${method.label} necesita el número de operación.`);
  return method;
}
