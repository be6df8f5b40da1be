import { productByCode } from '../../core/domain/catalogue/product-search';
import type { ProductReadModel } from '../../core/types/products';
import { tellOfScan, useScans } from './scans';
import { unknownCode } from './unknown-code';
import { knownProducts } from './useCatalogue';

/** On a screen about one product a scan chooses which. */
export function useChoiceByScan(choose: (product: ProductReadModel) => void) {
  useScans((code) => {
    const product = productByCode(knownProducts.value, code);
    if (product) choose(product);
    else tellOfScan(unknownCode(code));
  });
}
