import { shallowRef, watch } from 'vue';
import type { CountDifference } from '../../../../core/types/adjustments';
import { useReload } from '../../../composables/useReload';
import { usePos } from '../../../stores/pos-store';
import type { AdjustmentRecord } from './useAdjustmentRecord';

/**
 * What the products of a physical count change in the stock, by product. The core is asked once the scanner rests; what
 * other tills sold before the count, and others counted, may still arrive.
 */
export function useCountDifferences(record: AdjustmentRecord) {
  const pos = usePos();
  const differences = shallowRef<ReadonlyMap<string, CountDifference>>(new Map());
  const { reload } = useReload(
    async () => {
      await record.untilScannerRests();
      const { document, canManage } = record;
      if (document?.reason !== 'conteo_fisico' || (document.status === 'draft' && !canManage)) return;
      const told = await pos.listCountDifferences(document.adjustmentId);
      differences.value = new Map(told.map((one) => [one.productId, one]));
    },
    { areas: ['adjustment', 'inventory'] },
  );
  // Word of a new document's first line may come before the document itself.
  watch(() => record.document?.adjustmentId, reload);
  return differences;
}
