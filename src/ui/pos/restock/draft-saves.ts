import type { ReorderDraftReadModel } from '../../../core/types/reorder';

/** A draft as it should stand in the core; without lines it should be gone. */
export type DraftState = Pick<
  ReorderDraftReadModel,
  'draftId' | 'locationId' | 'supplierId' | 'supplierName' | 'lines' | 'purchaseOrderId'
>;

/**
 * Brings drafts to the core while the user goes on. What becomes of one draft is sent in turn, only the newest state
 * of it, and a state that the core refused stays here until it or a newer one gets through.
 */
export function createDraftSaves(send: (draft: DraftState) => Promise<unknown>) {
  const unsaved = new Map<string, DraftState>();
  const underWay = new Map<string, Promise<void>>();

  async function sendNewest(draftId: string) {
    for (let draft = unsaved.get(draftId); draft; draft = unsaved.get(draftId)) {
      try {
        await send(draft);
        if (unsaved.get(draftId) === draft) unsaved.delete(draftId);
      } catch (failure) {
        if (unsaved.get(draftId) === draft) throw failure;
      }
    }
  }

  function flush(draftId: string) {
    const running = underWay.get(draftId) ?? sendNewest(draftId).finally(() => underWay.delete(draftId));
    underWay.set(draftId, running);
    return running;
  }

  return {
    /** Fails when the core refuses the draft's newest state. */
    save(draft: DraftState) {
      unsaved.set(draft.draftId, draft);
      return flush(draft.draftId);
    },
    /** Sends again what was refused, and waits until nothing is under way. */
    settle: () => Promise.allSettled([...unsaved.keys()].map(flush)),
    unsaved: () => [...unsaved.values()],
  };
}
