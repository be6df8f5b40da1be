import { nextTick, onUnmounted, watch } from 'vue';
import type { CartRemovalKind } from '../../../core/types/sales';
import { usePos } from '../../stores/pos-store';
import { type CartSnapshot, fotoDe, quitadosEntre } from './cart-removals';
import type { SaleDraft } from './sale-draft';

/** Edits that follow each other closely are one removal. */
const STILL_MS = 1500;

/** Tells the cash control which goods left a cart without being sold. It never holds up the sale. */
export function useRegistroDeBorrados(draft: SaleDraft) {
  const pos = usePos();
  let seen = fotoDe(draft.cart);
  let afterCobro = false;
  let silenced = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function report(now: CartSnapshot, kind?: CartRemovalKind) {
    // Quotations sell nothing, and a correction's removals come back as a return.
    const removal = draft.quoteMode || draft.correccion ? undefined : quitadosEntre(seen, now);
    if (removal)
      void pos.registrarBorradoCarrito({ ...removal, kind: kind ?? removal.kind, afterCobro }).catch(() => {});
    seen = now;
    if (now.size === 0) afterCobro = false;
  }

  function check() {
    clearTimeout(timer);
    timer = undefined;
    report(fotoDe(draft.cart));
  }

  watch(
    () => draft.cobroOpen,
    (open) => {
      afterCobro ||= open;
    },
  );
  watch(
    () => draft.cart,
    () => {
      if (silenced) return;
      clearTimeout(timer);
      timer = setTimeout(check, STILL_MS);
    },
  );
  onUnmounted(() => {
    if (timer) check();
    if (!silenced) report(new Map(), 'tab_close');
  });

  return {
    /** The cart is about to be replaced as a whole: nothing is taken out of it. */
    async silenciar() {
      clearTimeout(timer);
      timer = undefined;
      silenced = true;
      await nextTick();
      silenced = false;
      seen = fotoDe(draft.cart);
      if (seen.size === 0) afterCobro = false;
    },
  };
}
