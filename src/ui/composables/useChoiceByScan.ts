import { productByCode } from '../../core/domain/catalogue/product-search';
import type { ProductReadModel } from '../../core/types/products';
import { type TakeScan, tellOfScan, useScans } from '../keys/scans';
import { unknownCode } from './unknown-code';
import { knownProducts } from './useCatalogue';

type Choose = (product: ProductReadModel, code: string) => unknown;

/** Where products are to be chosen, a scan chooses the one that has exactly this code. False: none is wanted now. */
export const choiceByScan =
  (choose: Choose): TakeScan =>
  (code) => {
    const product = productByCode(knownProducts.value, code);
    return product ? choose(product, code) : tellOfScan(unknownCode(code));
  };

export const useChoiceByScan = (choose: Choose) => useScans(choiceByScan(choose));
