import type { Cart, CartLine } from '../sale-draft';
import type { SaleTab } from '../sale-tab';

const atTheEnd = (cart: Cart, line: CartLine): Cart => [...cart, line];

/** False, with the reason on the screen, for a layaway that has taken money: its documents name its lines. */
export function takesGoods(sale: SaleTab): boolean {
  if (sale.frozen) sale.error = 'Esta venta es una separación con adelanto cobrado: no se le pueden agregar productos.';
  return !sale.frozen;
}

/** Puts goods into a sale that takes them, each line where `place` says. */
export function addToCart(sale: SaleTab, lines: readonly CartLine[], place = atTheEnd): boolean {
  if (!takesGoods(sale)) return false;
  sale.forgetHeldOrder();
  sale.error = '';
  sale.draft.cart = lines.reduce(place, sale.draft.cart);
  return true;
}
