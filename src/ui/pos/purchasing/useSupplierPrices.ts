import { shallowRef, watch } from 'vue';
import type { SupplierQuote } from '../../../core/types/supplier-prices';
import { useReload } from '../../composables/useReload';
import { usePos } from '../../stores/pos-store';

const NONE: readonly SupplierQuote[] = [];

/** What suppliers last charged for the products of a document, read as they come into it. */
export function useSupplierPrices(productIds: () => readonly string[]) {
  const pos = usePos();
  const quotes = shallowRef<ReadonlyMap<string, readonly SupplierQuote[]>>(new Map());
  const asked = new Set<string>();

  async function read(ids: readonly string[]) {
    if (ids.length === 0) return;
    const rows = await pos.listSupplierPrices({ productIds: [...ids] });
    const found = new Map(rows.map((row) => [row.productId, row.quotes]));
    quotes.value = new Map([...quotes.value, ...ids.map((id) => [id, found.get(id) ?? NONE] as const)]);
  }

  watch(
    () => productIds().filter((id) => !asked.has(id)),
    (fresh) => {
      for (const id of fresh) asked.add(id);
      // Without prices the hints stay away; the next reading may bring them.
      void read(fresh).catch(() => undefined);
    },
  );
  useReload(() => read([...asked]), { areas: ['purchase', 'supplier_invoice'] });

  return {
    quotes,
    quotesOf: (productId: string) => quotes.value.get(productId) ?? NONE,
    isKnown: (productId: string) => quotes.value.has(productId),
  };
}
