import type { ExistingProduct, PlanContext } from '../../types/product-import';
import { normalizeText } from './import-cells';
import { comparableCode } from './product-model';

interface Known {
  sku: string;
  /** Of one base unit, the main one first. */
  ownCodes: string[];
  /** Of its boxes and other further units. */
  otherCodes: string[];
}

/** Long enough to be printed on goods. Lists also say "0" or "S/C", and products may have come in with that. */
const PRINTED = /^\d{8,14}$/;

const comparable = (codes: readonly (string | undefined)[] = []) =>
  codes.flatMap((code) => (code?.trim() ? comparableCode(code) : []));

const known = (sku: string, { gtin, extraGtins = [], otherGtins }: ExistingProduct): Known => ({
  sku,
  ownCodes: comparable([gtin, ...extraGtins]),
  otherCodes: comparable(otherGtins),
});

/** Which of the shop's products rows without a SKU mean. A list that comes in again must not double them. */
export function indexExisting(existingBySku: PlanContext['existingBySku']) {
  const byCode = new Map<string, Known>();
  const byName = new Map<string, Known[]>();
  for (const [sku, product] of existingBySku) {
    if (product.active === false) continue;
    const entry = known(sku, product);
    for (const code of entry.ownCodes) if (!byCode.has(code)) byCode.set(code, entry);
    const name = normalizeText(product.name);
    const sameName = byName.get(name);
    if (sameName) sameName.push(entry);
    else byName.set(name, [entry]);
  }
  const namesakes = (name: string) => byName.get(normalizeText(name)) ?? [];

  return {
    /** The product that one of the row's barcodes names. Its name may have been corrected, but not into another's. */
    skuOfCodes(codes: readonly string[], name: string) {
      const sameName = namesakes(name);
      const isMeant = (code: string, holder: Known) =>
        sameName.includes(holder) || (sameName.length === 0 && (!name || PRINTED.test(code)));
      for (const code of comparable(codes)) {
        const holder = byCode.get(code);
        if (holder && isMeant(code, holder)) return holder.sku;
      }
      return '';
    },

    /** The SKUs of products of that name, but for those whose barcodes tell that they are others. */
    skusOfName(name: string, codes: readonly string[]) {
      const own = comparable(codes);
      const isOther = ({ ownCodes, otherCodes }: Known) =>
        own.length > 0 && ownCodes.length > 0 && !own.some((code) => [...ownCodes, ...otherCodes].includes(code));
      return namesakes(name).flatMap((entry) => (isOther(entry) ? [] : entry.sku));
    },
  };
}
