import { DomainError } from '../domain/domain-error';
import { optionalText } from '../domain/required-text';
import { mayUseLocation, requireLocation, requireMinimumRole, requireRoleOrPermission } from '../domain/roles';
import { roundQuantity } from '../domain/rounding';
import { inTransit, partGoods, quantityOf } from '../domain/transfers';
import type { CommandBase } from '../types/actor';
import type { CoreContext } from '../types/context';
import type { StockMovementResult } from '../types/stock';
import type {
  CancelTransfer,
  ReceiveTransfer,
  TransferLine,
  TransferReadModel,
  TransferReceiptLine,
  TransferSlice,
} from '../types/transfers';
import { ownRecord, runCommand } from './frame';
import { ensureTransitLocation, moveForTransfer, putGoods, saveTransfer, type TransferErrand } from './transfer-goods';
import { coverWaitingSales } from './waiting-sales';

const findTransfer = async (core: CoreContext, { actor, transferId }: CommandBase & { transferId: string }) =>
  ownRecord(await core.readModelStore.getTransferById(transferId), actor, 'No se encontró la transferencia.');

const isUnderWay = ({ status }: TransferReadModel) => status === 'shipped' || status === 'partially_received';

/** Books what arrived and what was lost on the way; the rest travels on. */
export function receiveTransfer(core: CoreContext, command: ReceiveTransfer) {
  return runCommand(core, 'inventory.transfer_receive', command, async () => {
    const { actor } = command;
    requireRoleOrPermission(actor, 'supervisor', 'receive_goods', 'receive transfer');
    const transfer = await findTransfer(core, command);
    const { destinationLocationId } = transfer;
    requireLocation(actor, destinationLocationId, 'receive transfer');
    if (!isUnderWay(transfer)) throw new DomainError('Solo se recibe una transferencia que está en tránsito.');

    const road = await openRoad(core, command, transfer, transfer.reason);
    const lines = [...transfer.lines];
    const everything = lines.map((line, lineIndex) => ({ lineIndex, receivedQuantity: inTransit(line) }));
    for (const receipt of command.lines ?? everything) {
      const line = lines[receipt.lineIndex];
      if (!line) throw new DomainError('Esa línea no existe en la transferencia.');
      lines[receipt.lineIndex] = await receiveLine(core, road, line, receipt, destinationLocationId);
    }
    if (road.moved.length === 0) throw new DomainError('No se recibió ni se mermó nada (indica cantidades).');

    const complete = lines.every((line) => inTransit(line) === 0);
    const received: TransferReadModel = {
      ...transfer,
      lines,
      status: complete ? 'received' : 'partially_received',
      receivedAt: complete ? core.clock.nowISO() : transfer.receivedAt,
      receivedBy: actor.userId,
    };
    await saveTransfer(core, command, 'TransferReceived', received, { moved: road.moved });
    await coverWaitingSales(core, command, destinationLocationId, road.moved);
    return received;
  });
}

/** Calls back what is still on the road. What has arrived stays where it is. */
export function cancelTransfer(core: CoreContext, command: CancelTransfer) {
  return runCommand(core, 'inventory.transfer_cancel', command, async () => {
    const { actor, reason } = command;
    requireMinimumRole(actor, 'supervisor', 'cancel transfer');
    if (!optionalText(reason)) throw new DomainError('Cancelar exige un motivo.');
    const transfer = await findTransfer(core, command);
    const { sourceLocationId, destinationLocationId } = transfer;
    if (!mayUseLocation(actor, sourceLocationId)) requireLocation(actor, destinationLocationId, 'cancel transfer');
    if (!isUnderWay(transfer)) throw new DomainError('Solo se cancela una transferencia con stock en tránsito.');

    const road = await openRoad(core, command, transfer, 'Transferencia anulada — reingreso al origen');
    for (const [lineIndex, line] of transfer.lines.entries()) {
      const goods = await goodsOnRoad(core, road, line, lineIndex);
      await arrive(core, road, errandOf(road, line, lineIndex), goods, sourceLocationId);
    }
    const cancelled: TransferReadModel = { ...transfer, status: 'cancelled', receivedAt: core.clock.nowISO() };
    await saveTransfer(core, command, 'TransferCancelled', cancelled, { reason, moved: road.moved });
    await coverWaitingSales(core, command, sourceLocationId, road.moved);
    return cancelled;
  });
}
