import { computed, proxyRefs, type Ref } from 'vue';
import { roundQuantity } from '../../../../core/domain/rounding';
import type { ProductReadModel } from '../../../../core/types/products';
import type { EnteredUnit } from '../../../composables/entered-units';
import { incomingLine, lineForMore } from '../incoming-lines';
import { useGuardado } from '../useGuardado';
import { useLastLots } from '../useLastLots';
import type { ReceptionFields, ReceptionFormLine } from './reception-lines';

/** The lines of a delivery, and where the chosen shop keeps their goods. */
export function useReceptionLines(delivery: ReceptionFields, siteId: Readonly<Ref<string>>) {
  const storage = useGuardado(siteId, () => delivery.lines.map(({ productId }) => productId));

  return {
    storage: proxyRefs(storage),
    lastLotOf: useLastLots(() => delivery.lines),
    total: computed(() => roundQuantity(delivery.lines.reduce((sum, { quantity }) => sum + quantity, 0))),

    /**
     * Scanning a product again adds to its line, if the unit is the same. A line that has its lot or expiry date is
     * finished: more goods may be of another lot and get a new line, at the price of the same order.
     */
    add(product: ProductReadModel, entered: EnteredUnit) {
      const alike = delivery.lines.filter(
        ({ productId, unitCode }) => productId === product.productId && unitCode === entered.unitCode,
      );
      const same = lineForMore(alike.filter(({ lotCode, expiresAt }) => !lotCode.trim() && !expiresAt));
      if (same) {
        same.quantity = roundQuantity(same.quantity + entered.quantity);
        return;
      }
      const line = { ...lineForMore(alike), ordered: undefined, ...incomingLine(product, entered) };
      // The lots of a product stand together: in a long delivery, the end of the list is out of sight.
      const last = alike.at(-1);
      delivery.lines.splice(last ? delivery.lines.indexOf(last) + 1 : delivery.lines.length, 0, line);
    },
    remove(line: ReceptionFormLine) {
      delivery.lines = delivery.lines.filter((other) => other !== line);
    },

    /** What came, each product with the place where it will be kept. */
    received: () =>
      delivery.lines
        .filter(({ quantity }) => quantity > 0)
        .map((line) => ({ ...line, guardarEn: storage.guardarEn(line.productId, line.guardarEn) })),
  };
}
