import { onScopeDispose, type Ref, ref, shallowRef, watch } from 'vue';
import type { ProductReadModel } from '../../core/types/products';
import { handScan, type TakeScan } from '../keys/scans';
import { useOwnTab } from '../tabs/useOwnTab';

interface WaitingRules {
  /** Where it is told why the product can't be added. */
  error: Ref<string>;
  /** Why it can't be added as it stands, or nothing. */
  problem: (product: ProductReadModel) => string | undefined;
  /** False when it is refused, and waits on. */
  add: (product: ProductReadModel) => unknown;
  /** Why somebody must look at it before the next code is taken, or nothing. */
  unseen?: () => string | undefined;
}

/**
 * One product, scanned or chosen, that waits for its quantity. Whoever goes on to the next is done with it: it is added
 * as it stands. While it can't be, the codes that follow wait too.
 */
export function useWaitingProduct({ error, problem, add, unseen }: WaitingRules) {
  const product = shallowRef<ProductReadModel>();
  const tab = useOwnTab();
  watch(product, (waiting) => tab.setWaiting(waiting !== undefined), { flush: 'sync' });
  onScopeDispose(() => tab.setWaiting(false));
  /** Scanned meanwhile, to be taken in this order. */
  const codes = ref<string[]>([]);

  function open(chosen: ProductReadModel) {
    product.value = chosen;
    error.value = '';
  }

  function takeHeld() {
    for (const code of codes.value.splice(0)) void handScan(code);
  }

  function close() {
    product.value = undefined;
    error.value = '';
    takeHeld();
  }

  /** True when nothing waits any more. */
  function confirm() {
    const { value: waiting } = product;
    if (!waiting) return true;
    error.value = problem(waiting) ?? '';
    if (!error.value && add(waiting) !== false) close();
    return !product.value;
  }

  const hold = (code: string) => void codes.value.push(code);

  return {
    ...{ product, codes, open, close, confirm, hold, takeHeld },
    /** The next code: `take` gets it once this product is added. */
    scan(code: string, take: TakeScan) {
      if (codes.value.length > 0) return hold(code);
      error.value = (product.value && unseen?.()) || '';
      return !error.value && confirm() ? take(code) : hold(code);
    },
  };
}
