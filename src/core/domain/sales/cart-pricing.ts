import type { CategoryReadModel } from '../../types/categories';
import type { PriceListReadModel } from '../../types/price-lists';
import type { PromotionReadModel } from '../../types/promotions';
import type { PricedSaleLine } from '../../types/sales';
import { pathToRoot } from '../catalogue/categories';
import { roundLikePrice } from '../catalogue/product-model';
import {
  applyBundlePromotions,
  applyLivePromotions,
  type BundleLineDiscount,
  buildPromotionContext,
  bundleUnitPrice,
  type CappedUnits,
  type PromotionResult,
} from '../catalogue/promotion-pricing';
import { isBundlePromotion, isOrderPromotion, isPromotionLive, withLinesSold } from '../catalogue/promotions';
import { roundMoney } from '../rounding';
import { splitLineTax } from '../tax';
import { type LineToPrice, type PriceCatalogue, resolveLinePrice } from './line-price';
import { keptUnits } from './line-quantities';
import { promotionAmount } from './sale-model';

/** All that decides the prices of one sale beside its lines. */
export interface SalePriceTerms {
  products: PriceCatalogue;
  /** Including inactive ones, since products may still belong to them. */
  categories: ReadonlyMap<string, CategoryReadModel>;
  /** In the store's order: if two of them are equally good, the first one applies. */
  promotions: readonly PromotionReadModel[];
  priceList?: PriceListReadModel | null;
  /** Absent or empty: the till has no location, and promotions for certain locations apply there too. */
  locationId?: string;
  nowISO: string;
  timeZone?: string;
}

export interface CartLineToPrice extends LineToPrice {
  quantity: number;
  conversionFactor?: number;
  /** The price of the quotation that the sale converts. It replaces the catalogue's price and any promotion. */
  quotedPrice?: number;
  /** The quoted amount of the whole line, if that isn't quantity × price. */
  quotedAmount?: number;
}

export interface PricedCartLine {
  /** Before promotions: presentation, volume price and price list. */
  basePrice: number;
  /** What the system charges for one line unit; a price below it was lowered by hand. */
  listUnitPrice: number;
  /** As the sale's line records it; empty without promotion. */
  promotion: Pick<
    PricedSaleLine,
    'promotionId' | 'promotionDiscount' | 'promotionBasePrice' | 'promotionCoveredQuantity' | 'promotionLineAmount'
  >;
  /** Set if the promotion has fewer units left than this line needs. */
  cappedUnits?: CappedUnits;
}

export interface PricedCart {
  /**
   * The total that is compared with the minimum order of promotions. It is without the promotions that have a minimum
   * order, and without combos.
   */
  orderTotal: number;
  lines: PricedCartLine[];
}

export interface LineOffer extends PromotionResult {
  basePrice: number;
}

const activeList = ({ priceList }: SalePriceTerms) => (priceList?.active ? priceList : undefined);

const reachOf = (terms: SalePriceTerms) => {
  const priceListId = activeList(terms)?.priceListId;
  return { locationId: terms.locationId, customerHasPriceList: priceListId !== undefined, priceListId };
};

const livePromotions = ({ promotions, nowISO, timeZone }: SalePriceTerms) =>
  promotions.filter((promotion) => isPromotionLive(promotion, nowISO, timeZone));

/** One line by itself: its price and its promotion, without combos. */
export const lineOffer = (terms: SalePriceTerms, line: CartLineToPrice, orderTotal?: number) =>
  offerAmong(livePromotions(terms), terms, line, orderTotal);

function offerAmong(
  live: readonly PromotionReadModel[],
  terms: SalePriceTerms,
  line: CartLineToPrice,
  orderTotal?: number,
): LineOffer {
  const { products, categories } = terms;
  const { productId, quantity, conversionFactor } = line;
  const product = products.get(productId);
  if (!product) return { basePrice: line.unitPrice, price: line.unitPrice, discount: 0 };

  const priceList = activeList(terms);
  const basePrice = resolveLinePrice(products, line, quantity, priceList);
  const catalogPrice = priceList ? resolveLinePrice(products, line, quantity) : basePrice;
  const categoryPath = pathToRoot(product.categoryId, categories);
  const context = buildPromotionContext({
    ...reachOf(terms),
    productId,
    categoryPath,
    quantity,
    conversionFactor,
    orderTotal,
  });
  return { basePrice, ...applyLivePromotions(live, context, basePrice, catalogPrice) };
}

interface OfferedLine {
  line: CartLineToPrice;
  offer: LineOffer;
}

/** The line's amount before combos, not rounded. */
const amountOf = ({ line, offer }: OfferedLine) => offer.lineAmount ?? offer.price * line.quantity;

/**
 * The offer for every line. If a promotion has a limited number of units, the next line gets only those that are left.
 */
function offersAlongCart(
  live: readonly PromotionReadModel[],
  terms: SalePriceTerms,
  lines: readonly CartLineToPrice[],
  orderTotal?: number,
): OfferedLine[] {
  let promotions = live;
  return lines.map((line) => {
    const { quotedPrice } = line;
    if (quotedPrice !== undefined) return { line, offer: { basePrice: quotedPrice, price: quotedPrice, discount: 0 } };
    const offer = offerAmong(promotions, terms, line, orderTotal);
    const promotionCoveredQuantity = offer.cappedUnits?.covered;
    promotions = withLinesSold(promotions, [{ ...line, promotionId: offer.promotionId, promotionCoveredQuantity }]);
    return { line, offer };
  });
}

/**
 * What the system itself charges for a whole cart. The till shows these prices and the sale is checked against them, so
 * both call this function. Each line first gets its own price and best promotion, then the combos over all lines are
 * applied. Prices typed by hand don't change the result.
 */
export function priceCart(terms: SalePriceTerms, lines: readonly CartLineToPrice[]): PricedCart {
  const live = livePromotions(terms);
  const ofLines = live.filter((promotion) => !isBundlePromotion(promotion));
  const withoutMinimum = ofLines.filter((promotion) => !isOrderPromotion(promotion));

  let offered = offersAlongCart(withoutMinimum, terms, lines);
  const orderTotal = roundMoney(offered.reduce((sum, own) => sum + amountOf(own), 0));
  if (withoutMinimum.length < ofLines.length) {
    offered = offersAlongCart(ofLines, terms, lines, orderTotal);
  }
  return { orderTotal, lines: withCombos(live, terms, offered, orderTotal) };
}

/** The amount of a single line in an order with this total. It includes combos of one product: "3 a S/ 9.00". */
export function lineAmount(terms: SalePriceTerms, line: CartLineToPrice, orderTotal: number) {
  const live = livePromotions(terms);
  const offer = offerAmong(live, terms, line, orderTotal);
  const [priced] = withCombos(live, terms, [{ line, offer }], orderTotal);
  if (!priced) return 0;
  return roundMoney(priced.promotion.promotionLineAmount ?? priced.listUnitPrice * line.quantity);
}

function withCombos(
  live: readonly PromotionReadModel[],
  terms: SalePriceTerms,
  offered: readonly OfferedLine[],
  orderTotal: number,
): PricedCartLine[] {
  const { products, nowISO, timeZone } = terms;
  const shares = applyBundlePromotions(
    live.filter(isBundlePromotion),
    offered.map((own) => ({
      productId: own.line.productId,
      baseQuantity: keptUnits(own.line),
      lineTotal: roundMoney(amountOf(own)),
    })),
    nowISO,
    timeZone,
    { ...reachOf(terms), orderTotal },
  );
  return offered.map((own, index) => {
    const { line, offer } = own;
    const share = shares[index];
    const keepsPrice = line.quotedPrice !== undefined || !products.has(line.productId);
    return (share && !keepsPrice && inCombo(own, share)) || withOwnPromotion(line, offer);
  });
}

function withOwnPromotion(
  { quotedAmount }: CartLineToPrice,
  { basePrice, price, discount, promotionId, lineAmount, cappedUnits }: LineOffer,
): PricedCartLine {
  if (!promotionId) {
    const promotion = quotedAmount === undefined ? {} : { promotionLineAmount: quotedAmount };
    return { basePrice, listUnitPrice: price, promotion };
  }
  const promotion = { promotionId, promotionDiscount: discount, promotionBasePrice: basePrice };
  if (!cappedUnits) {
    const promised = lineAmount === undefined ? promotion : { ...promotion, promotionLineAmount: lineAmount };
    return { basePrice, listUnitPrice: price, promotion: promised };
  }
  const { covered, lineAmount: promotionLineAmount } = cappedUnits;
  return {
    basePrice,
    listUnitPrice: price,
    promotion: { ...promotion, promotionCoveredQuantity: covered, promotionLineAmount },
    cappedUnits,
  };
}

/** A combo replaces the line's own promotion if it lowers the price further. */
function inCombo(own: OfferedLine, { promotionId, discount }: BundleLineDiscount): PricedCartLine | undefined {
  const { basePrice, price } = own.offer;
  const comboPrice = bundleUnitPrice(price, own.line.quantity, discount);
  if (comboPrice >= price) return undefined;
  const promotionDiscount = roundLikePrice(basePrice, basePrice - comboPrice);
  // A third of S/ 0.50 has no exact price, so the line gets the amount that the combo promises.
  const promotionLineAmount = roundMoney(roundMoney(amountOf(own)) - discount);
  const promotion = { promotionId, promotionDiscount, promotionBasePrice: basePrice, promotionLineAmount };
  return { basePrice, listUnitPrice: comboPrice, promotion };
}

/** A line as it is charged, with its system price and promotion amount if it has them. */
export type ChargedLine = Pick<
  PricedSaleLine,
  'quantity' | 'unitPrice' | 'taxRate' | 'listUnitPrice' | 'promotionLineAmount' | 'agreedAmount'
>;

/** The amount of a line with IGV, to the cent as the sale will record it. */
export const lineTotalOf = (line: ChargedLine, pricesIncludeIgv: boolean) =>
  splitLineTax(line.quantity, line.unitPrice, line.taxRate, pricesIncludeIgv, promotionAmount(line)).lineTotal;

/** The amount that the payment dialog asks for. */
export const cartTotal = (lines: readonly ChargedLine[], pricesIncludeIgv: boolean) =>
  roundMoney(lines.reduce((sum, line) => sum + lineTotalOf(line, pricesIncludeIgv), 0));

interface BaseLine extends LineToPrice, ChargedLine {
  /** `unitPrice` was typed by hand or comes from a corrected sale: it is what the customer pays. */
  priceLocked?: boolean;
}

/** The cart before promotions, shown beside its total; a locked line counts at its own price. */
export const cartBaseTotal = (
  products: PriceCatalogue,
  lines: readonly BaseLine[],
  priceList: PriceListReadModel | null | undefined,
  pricesIncludeIgv: boolean,
) =>
  cartTotal(
    lines.map((line) => {
      const { quantity, taxRate, priceLocked } = line;
      return priceLocked
        ? line
        : { quantity, taxRate, unitPrice: resolveLinePrice(products, line, quantity, priceList) };
    }),
    pricesIncludeIgv,
  );
