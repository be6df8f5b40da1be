import { supplierAccount } from '../../domain/accounts/payables';
import { DomainError } from '../../domain/domain-error';
import { optionalText } from '../../domain/required-text';
import { requireMinimumRole } from '../../domain/roles';
import { roundMoney } from '../../domain/rounding';
import type { CommandBase } from '../../types/actor';
import type { CoreContext } from '../../types/context';
import type {
  RegisterSupplierCreditNote,
  SettleSupplierCredit,
  SupplierCreditEntryReadModel,
} from '../../types/payables';
import { addCashMovement } from '../cash/cash-movements';
import { newEvent, ownRecord, record, runCommand } from '../frame';
import { supplierRecords } from './payables';

/** A supplier's credit note for anything but returned goods. */
export function registerSupplierCreditNote(core: CoreContext, command: RegisterSupplierCreditNote) {
  return runCommand(core, 'supplier.credit_note_register', command, async () => {
    const { supplierId, origin, number } = command;
    requireMinimumRole(command.actor, 'supervisor');
    const amount = roundMoney(command.amount);
    if (!(amount > 0)) throw new DomainError('El monto de la nota debe ser mayor a cero.');
    await creditor(core, command);
    return saveEntry(core, command, {
      supplierId,
      kind: 'note',
      amount,
      origin,
      number: optionalText(number),
      reason: optionalText(command.reason),
    });
  });
}

/** Ends credit without a purchase: the supplier pays it back, or the shop gives it up. */
export function settleSupplierCredit(core: CoreContext, command: SettleSupplierCredit) {
  return runCommand(core, 'supplier.credit_settle', command, async () => {
    const { actor, terminalId, supplierId, kind, methodCode, reference } = command;
    requireMinimumRole(actor, 'supervisor');
    if (kind !== 'refund' && kind !== 'writeoff') {
      throw new DomainError('El crédito de un proveedor se cobra en dinero o se da por perdido: no hay otra opción.');
    }
    const amount = roundMoney(command.amount);
    if (!(amount > 0)) throw new DomainError('El monto debe ser mayor a cero.');
    const { name } = await creditor(core, command);
    const { credit } = supplierAccount(supplierId, await supplierRecords(core, actor.tenantId, supplierId));
    if (amount > credit.available) {
      throw new DomainError(`El monto (${amount}) supera el crédito disponible (${credit.available}).`);
    }
    const sessionId = kind === 'refund' ? command.sessionId : undefined;
    const settled = { supplierId, kind, amount, reason: optionalText(command.reason), sessionId };
    const entry = await saveEntry(core, command, settled);
    if (sessionId) {
      const reason = `Cobro crédito proveedor · ${name}`;
      const movement = { type: 'in' as const, amount, reason, methodCode, reference };
      await addCashMovement(core, { actor, terminalId, sessionId, movement });
    }
    return entry;
  });
}

const creditor = async (core: CoreContext, { actor, supplierId }: RegisterSupplierCreditNote | SettleSupplierCredit) =>
  ownRecord(await core.readModelStore.getSupplierById(supplierId), actor, 'Proveedor no encontrado.');

async function saveEntry(
  core: CoreContext,
  command: CommandBase,
  fields: Omit<SupplierCreditEntryReadModel, 'tenantId' | 'entryId' | 'terminalId' | 'createdAt' | 'createdBy'>,
) {
  const { actor, terminalId } = command;
  const entry: SupplierCreditEntryReadModel = {
    tenantId: actor.tenantId,
    entryId: core.idGenerator.nextId(),
    ...fields,
    terminalId,
    createdAt: core.clock.nowISO(),
    createdBy: actor.userId,
  };
  const event = newEvent(core, command, {
    aggregateId: entry.supplierId,
    aggregateType: 'supplier',
    type: 'SupplierCreditEntryRecorded',
    payload: entry,
  });
  await record(core, [event], () => core.readModelStore.saveSupplierCreditEntry(entry));
  return entry;
}
