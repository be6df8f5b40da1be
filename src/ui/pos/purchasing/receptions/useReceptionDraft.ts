import { shallowRef } from 'vue';
import type { Request } from '../../../../core/types/operations/form';
import type { PurchaseReadModel, SaveDraftReceipt } from '../../../../core/types/purchases';
import { mayReplace } from '../../../composables/saved-meanwhile';
import { usePos } from '../../../stores/pos-store';
import { type IncomingLine, receivedLine } from '../incoming-lines';
import { type KnownOrder, mayComeIn } from '../received-meanwhile';

type ReceptionHeader = Request<SaveDraftReceipt, 'purchaseId' | 'lines'>;

/**
 * The order of a stored draft. Nobody can tell which of its goods had come before the draft was begun, since the clocks
 * of two tills may differ. So everything that came counts as received meanwhile.
 */
const orderOf = (draft?: PurchaseReadModel): KnownOrder | undefined =>
  draft?.purchaseOrderId ? { purchaseOrderId: draft.purchaseOrderId, lines: [] } : undefined;

/** Keeps the reception of a form as a draft: a stored one, or one that the first save creates. */
export function useReceptionDraft() {
  const pos = usePos();
  /** As last read or saved. If its confirmation fails, the next try changes the same draft. */
  const draft = shallowRef<PurchaseReadModel>();

  /** Asks if somebody else has changed the draft, or received goods of its order, since it was opened here. */
  async function maySave(goods: readonly IncomingLine[], order = orderOf(draft.value)) {
    if (draft.value) {
      const { purchaseId, items } = draft.value;
      const [now] = await pos.listPurchasesDetailed({ purchaseIds: [purchaseId] });
      // If it is received or discarded by now, the core refuses the change.
      if (now?.status !== 'draft') return true;
      if (!(await mayReplace(items, now.items, 'Este borrador'))) return false;
    }
    return !order || mayComeIn(pos, order, goods);
  }

  return {
    draft,
    async open(purchaseId: string) {
      const [stored] = await pos.listPurchasesDetailed({ purchaseIds: [purchaseId] });
      if (stored?.status !== 'draft') throw new Error('Esta recepción ya no es un borrador: ábrela desde Recepciones.');
      draft.value = stored;
      return stored;
    },
    /**
     * Answers with the saved draft; undefined if the user wants to check the lines again first. `order`: the order as it
     * was when it was chosen.
     */
    async save(header: ReceptionHeader, goods: readonly IncomingLine[], order?: KnownOrder) {
      if (!(await maySave(goods, order))) return undefined;
      const { purchaseId } = draft.value ?? {};
      const lines = goods.map((line) => receivedLine(line, 0, line.guardarEn ?? ''));
      draft.value = await pos.saveDraftReceipt({ ...header, purchaseId, lines });
      return draft.value;
    },
  };
}
