import type { Cart, CartLine } from '../sale-draft';
import type { SaleTab } from '../sale-tab';

const atTheEnd = (cart: Cart, line: CartLine): Cart => [...cart, line];

/**
 * Puts goods into a sale, each line where `place` says. False, with the reason on the screen, for a layaway that has
 * taken money: its documents name its lines.
 */
export function addToCart(sale: SaleTab, lines: readonly CartLine[], place = atTheEnd): boolean {
  if (sale.frozen) {
    sale.error = 'Esta venta es una separación con adelanto cobrado: no se le pueden agregar productos.';
    return false;
  }
  sale.forgetHeldOrder();
  sale.error = '';
  sale.draft.cart = lines.reduce(place, sale.draft.cart);
  return true;
}
