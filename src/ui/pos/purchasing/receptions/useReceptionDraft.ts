import { shallowRef } from 'vue';
import type { Request } from '../../../../core/types/operations/form';
import type { OrderPending } from '../../../../core/types/purchase-orders';
import type { PurchaseReadModel, SaveDraftReceipt } from '../../../../core/types/purchases';
import { mayReplace } from '../../../composables/saved-meanwhile';
import { usePos } from '../../../stores/pos-store';
import { type IncomingLine, receivedLine } from '../incoming-lines';
import { expectedAtBegin, mayComeIn } from '../received-meanwhile';

type ReceptionHeader = Request<SaveDraftReceipt, 'purchaseId' | 'lines'>;

/** Keeps the reception of a form as a draft: a stored one, or one that the first save creates. */
export function useReceptionDraft() {
  const pos = usePos();
  /** As last read or saved. If its confirmation fails, the next try changes the same draft. */
  const draft = shallowRef<PurchaseReadModel>();
  /** What its order still expected when a stored draft was begun. */
  let expectedThen: OrderPending | undefined;

  /** Asks if somebody else has changed the draft, or received goods of its order, since it was opened here. */
  async function maySave(goods: readonly IncomingLine[], expected = expectedThen) {
    if (draft.value) {
      const { purchaseId, items } = draft.value;
      const [now] = await pos.listPurchasesDetailed({ purchaseIds: [purchaseId] });
      // If it is received or discarded by now, the core refuses the change.
      if (now?.status !== 'draft') return true;
      if (!(await mayReplace(items, now.items, 'Este borrador'))) return false;
    }
    return !expected || mayComeIn(pos, expected, goods);
  }

  return {
    draft,
    async open(purchaseId: string) {
      const [stored] = await pos.listPurchasesDetailed({ purchaseIds: [purchaseId] });
      if (stored?.status !== 'draft') throw new Error('Esta recepción ya no es un borrador: ábrela desde Recepciones.');
      expectedThen = await expectedAtBegin(pos, stored);
      draft.value = stored;
      return stored;
    },
    /**
     * Answers with the saved draft; undefined if the user wants to check the lines again first. `expected`: what the
     * order still expected when it was chosen.
     */
    async save(header: ReceptionHeader, goods: readonly IncomingLine[], expected?: OrderPending) {
      if (!(await maySave(goods, expected))) return undefined;
      const { purchaseId } = draft.value ?? {};
      const lines = goods.map((line) => receivedLine(line, 0, line.guardarEn ?? ''));
      draft.value = await pos.saveDraftReceipt({ ...header, purchaseId, lines });
      return draft.value;
    },
  };
}
