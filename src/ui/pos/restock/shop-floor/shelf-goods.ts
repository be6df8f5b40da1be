import { codigosDelProducto, comparableCode } from '../../../../core/domain/catalogue/product-model';
import { fold } from '../../../../core/domain/text';
import { useCatalogue } from '../../../composables/useCatalogue';

export const NO_CATEGORY = 'Sin categoría';

/** By what people find a product on a shelf. */
export interface ShelfGoods {
  name: string;
  sku: string;
  category: string;
  /** Its first attributes: "500 ml · Naranja". */
  rasgos: string;
  /** Its barcodes, as scans are compared with them. */
  codes: readonly string[];
  /** All words that can be searched for, folded once per reading. */
  searched: string;
}

/** Words are looked for anywhere, a barcode only whole. */
export function searchGoods(search: string) {
  const term = fold(search);
  const code = comparableCode(search);
  return ({ searched, codes }: ShelfGoods) => searched.includes(term) || codes.includes(code);
}

/** Tells the goods behind an id, those no longer sold too. */
export function useShelfGoods() {
  const { productsById, categoriesById } = useCatalogue();

  return (productId: string): ShelfGoods => {
    const product = productsById.value.get(productId);
    const name = product?.name ?? productId;
    const sku = product?.sku ?? '';
    const category = categoriesById.value.get(product?.categoryId ?? '')?.name ?? NO_CATEGORY;
    const attributes = product?.attributes.slice(0, 3) ?? [];
    const rasgos = attributes.map(({ value, unitCode }) => [value, unitCode].filter(Boolean).join(' ')).join(' · ');
    return {
      name,
      sku,
      category,
      rasgos,
      codes: product ? codigosDelProducto(product).map(comparableCode) : [],
      searched: fold([name, sku, rasgos, category].join(' ')),
    };
  };
}
