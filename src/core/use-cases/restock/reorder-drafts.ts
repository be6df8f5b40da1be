import { buildReorderDraftModel } from '../../domain/restock/reorder-drafts';
import { requireMinimumRole } from '../../domain/roles';
import type { CommandBase } from '../../types/actor';
import type { CoreContext } from '../../types/context';
import type { EventContents, EventType } from '../../types/event-contents';
import type { DeleteReorderDraft, ReorderDraftReadModel, SaveReorderDraft } from '../../types/reorder';
import { newEvent, ownRecord, record, runCommand } from '../frame';

/** Latest change first. */
export const listReorderDrafts = (core: CoreContext, tenantId: string) =>
  core.readModelStore.listReorderDrafts(tenantId);

export function saveReorderDraft(core: CoreContext, command: SaveReorderDraft): Promise<ReorderDraftReadModel> {
  return runCommand(core, null, command, async () => {
    const { actor, locationId, supplierId, supplierName, lines, purchaseOrderId } = command;
    requireMinimumRole(actor, 'supervisor');
    const found = command.draftId ? await core.readModelStore.getReorderDraft(command.draftId) : null;
    const stored = found && ownRecord(found, actor, 'No se encontró el pedido.');
    const nowISO = core.clock.nowISO();
    const draft = buildReorderDraftModel({
      tenantId: actor.tenantId,
      draftId: command.draftId || core.idGenerator.nextId(),
      locationId,
      supplierId,
      supplierName,
      lines,
      purchaseOrderId,
      createdBy: stored?.createdBy ?? actor.userId,
      terminalId: stored?.terminalId ?? command.terminalId,
      createdAt: stored?.createdAt ?? nowISO,
      nowISO,
    });
    const saved = draftEvent(core, command, 'ReorderDraftSaved', draft.draftId, { draft });
    await record(core, [saved], () => core.readModelStore.saveReorderDraft(draft));
    return draft;
  });
}

export function deleteReorderDraft(core: CoreContext, command: DeleteReorderDraft): Promise<void> {
  return runCommand(core, null, command, async () => {
    const { actor, draftId } = command;
    requireMinimumRole(actor, 'supervisor');
    const stored = await core.readModelStore.getReorderDraft(draftId);
    // Another terminal may have deleted it a moment ago.
    if (stored?.tenantId !== actor.tenantId) return;
    const deleted = draftEvent(core, command, 'ReorderDraftDeleted', draftId, { draftId });
    await record(core, [deleted], () => core.readModelStore.deleteReorderDraft(draftId));
  });
}

const draftEvent = <Type extends EventType<'reorder_draft'>>(
  core: CoreContext,
  command: CommandBase,
  type: Type,
  draftId: string,
  payload: EventContents['reorder_draft'][Type],
) => newEvent(core, command, { aggregateId: draftId, aggregateType: 'reorder_draft', type, payload });
