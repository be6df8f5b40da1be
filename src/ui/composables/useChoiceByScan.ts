import { productByCode } from '../../core/domain/catalogue/product-search';
import type { ProductReadModel } from '../../core/types/products';
import { tellOfScan, useScans } from './scans';
import { unknownCode } from './unknown-code';
import { knownProducts } from './useCatalogue';

/** Where products are to be chosen, a scan chooses one. False: none is wanted now. */
export function useChoiceByScan(choose: (product: ProductReadModel) => unknown) {
  useScans((code) => {
    const product = productByCode(knownProducts.value, code);
    return product ? choose(product) : tellOfScan(unknownCode(code));
  });
}
