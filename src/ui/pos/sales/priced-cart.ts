import type { CappedUnits } from '../../../core/domain/catalogue/promotion-pricing';
import { roundMoney } from '../../../core/domain/rounding';
import {
  cartBaseTotal,
  cartTotal,
  type PricedCartLine,
  priceCart,
  type SalePriceTerms,
} from '../../../core/domain/sales/cart-pricing';
import { type QuotedPrices, withQuotedPrices } from '../../../core/domain/sales/quoted-prices';
import { diferenciaDeCorreccion } from '../../../core/domain/sales/sale-correction';
import { agreedAmountOf, promotionAmount } from '../../../core/domain/sales/sale-model';
import type { PromotionUsageLine } from '../../../core/types/promotions';
import type { Cart, CartLine, LineaOriginal } from './sale-draft';

export interface CartTerms extends SalePriceTerms {
  /** Of the quotation that the sale carries out. */
  quotedPrices?: QuotedPrices;
  /** What the customer has of the sale that the cart corrects. */
  originales?: readonly LineaOriginal[];
  /** The lines of the held sale or quotation that the cart edits. */
  before?: Parameters<typeof agreedAmountOf>[1];
  pricesIncludeIgv: boolean;
}

/** A line of the cart as its row shows it; in a shop whose prices lack the IGV, so do these. */
export interface CartRow {
  amount: number;
  /** The unit price that a promotion lowered. */
  before?: number;
  /** The promotion reaches only some of the line's units. */
  capped?: CappedUnits;
}

export interface PricedSale {
  /** With today's prices; the same list when none moved. */
  cart: Cart;
  /** One for each line. */
  rows: readonly CartRow[];
  /** What the cart takes of promotions with a limit. */
  promotionUse: readonly PromotionUsageLine[];
  /** What order promotions compare with their minimum. */
  orderTotal: number;
  /** With IGV: what the sale will come to, to the cent. */
  total: number;
  /** The total before promotions. */
  before: number;
}

/** What the system itself charges for these lines, whatever prices they bring: the core checks a sale against this. */
export const systemPrices = (terms: CartTerms, cart: Cart) =>
  priceCart(terms, withQuotedPrices(cart, terms.quotedPrices));

/**
 * What the system charges for each line of the cart. A correction sells what it adds by itself: goods that the customer
 * already has keep their price and complete no combo.
 */
function pricesOf(terms: CartTerms, cart: Cart) {
  const { originales, pricesIncludeIgv } = terms;
  if (!originales) return systemPrices(terms, cart);
  const { agregar, lugares } = diferenciaDeCorreccion(originales, cart, pricesIncludeIgv);
  const { orderTotal, lines } = systemPrices(terms, agregar);
  const own = cart.map(({ origen }, place) => (origen === undefined ? lines[lugares.indexOf(place)] : undefined));
  return { orderTotal, lines: own };
}

/** A unit that the product is no longer sold in has only the price that the line brought. */
const keepsPrice = ({ products }: CartTerms, { priceLocked, productId, unitCode }: CartLine) =>
  priceLocked || !products.get(productId)?.presentations.some((presentation) => presentation.unitCode === unitCode);

/** What a correction adds is sold by itself, without what was agreed for the goods that the customer has. */
const agreedFor = ({ originales, before }: CartTerms, line: CartLine) =>
  agreedAmountOf(line, originales ? originales.filter(({ saleLineIndex }) => saleLineIndex === line.origen) : before);

/** Prices the lines that aren't locked and adds up what the customer pays. */
export function priceSale(terms: CartTerms, given: Cart): PricedSale {
  const { orderTotal, lines } = pricesOf(terms, given);
  const priced = given.map((line, index) => {
    const { listUnitPrice = line.unitPrice, ...system }: Partial<PricedCartLine> = lines[index] ?? {};
    const unitPrice = keepsPrice(terms, line) ? line.unitPrice : listUnitPrice;
    return {
      line: unitPrice === line.unitPrice ? line : { ...line, unitPrice },
      charged: {
        ...line,
        unitPrice,
        listUnitPrice,
        ...system.promotion,
        agreedAmount: agreedFor(terms, { ...line, unitPrice }),
      },
      system,
    };
  });
  const charged = priced.map((own) => own.charged);
  const moved = priced.some(({ line }, index) => line !== given[index]);
  const cart = moved ? priced.map(({ line }) => line) : given;
  return {
    cart,
    rows: priced.map((own) => rowOf(own.charged, own.system)),
    promotionUse: charged,
    orderTotal,
    total: cartTotal(charged, terms.pricesIncludeIgv),
    before: cartBaseTotal(terms.products, charged, terms.priceList, terms.pricesIncludeIgv),
  };
}

function rowOf(
  charged: CartLine & { listUnitPrice: number; promotionLineAmount?: number; agreedAmount?: number },
  { basePrice = 0, cappedUnits }: Partial<PricedCartLine>,
): CartRow {
  const { quantity, unitPrice, priceLocked } = charged;
  const amount = roundMoney(promotionAmount(charged) ?? quantity * unitPrice);
  if (priceLocked || unitPrice >= basePrice) return { amount };
  return { amount, before: basePrice, capped: cappedUnits };
}
