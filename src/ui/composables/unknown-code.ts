import { productByCode } from '../../core/domain/catalogue/product-search';
import { switchedOffProducts } from './useCatalogue';

/** What to tell of a code that finds nothing on sale: its product may only be switched off. */
export function unknownCode(code: string) {
  const product = productByCode(switchedOffProducts.value, code);
  return product
    ? `«${product.name}» está desactivado: se activa en «Productos».`
    : `No hay ningún producto con el código ${code.trim()}.`;
}
