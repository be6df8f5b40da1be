import type { ProductAttributeAssignment } from '../../types/attributes';
import type { ProductPresentation, ProductReadModel } from '../../types/products';
import { roundMoney, wholeTimes } from '../rounding';

export type MeasureReference = 'L' | 'kg' | 'm' | 'u';

const MEASURES: Readonly<Record<string, { factor: number; reference: MeasureReference }>> = {
  ml: { factor: 0.001, reference: 'L' },
  l: { factor: 1, reference: 'L' },
  gal: { factor: 3.785411784, reference: 'L' },
  g: { factor: 0.001, reference: 'kg' },
  kg: { factor: 1, reference: 'kg' },
  lb: { factor: 0.45359237, reference: 'kg' },
  cm: { factor: 0.01, reference: 'm' },
  m: { factor: 1, reference: 'm' },
  unit: { factor: 1, reference: 'u' },
};

export interface MeasurePrice {
  /** Money per reference unit, not rounded. */
  value: number;
  unit: MeasureReference;
}

export const isMeasurableUnit = (code: string) => Object.hasOwn(MEASURES, code);

/** What a litre, kilogram, metre or unit of the content costs. */
export function computeUnitPrice(price: number, content: number, unitCode: string): MeasurePrice | undefined {
  const measure = isMeasurableUnit(unitCode) ? MEASURES[unitCode] : undefined;
  if (!measure || !(price >= 0) || !(content > 0)) return undefined;
  const amount = content * measure.factor;
  return amount > 0 ? { value: price / amount, unit: measure.reference } : undefined;
}

/** The attribute that tells how much a package holds. */
export function pickContentAttribute(assignments: readonly ProductAttributeAssignment[]) {
  const measurable = assignments.filter(({ unitCode }) => unitCode !== undefined && isMeasurableUnit(unitCode));
  return measurable.find(({ code }) => code === 'net_content') ?? measurable[0];
}

export function computeProductUnitPrice(product: Pick<ProductReadModel, 'attributes' | 'presentations'>) {
  const content = pickContentAttribute(product.attributes ?? []);
  if (!content?.unitCode) return undefined;
  const [base] = product.presentations;
  return computeUnitPrice(base.salePrice, Number(content.value), content.unitCode);
}

/** The smallest saving, in money, worth a word to the customer. */
export const MIN_SWAP_SAVING = 0.1;
/** How much of a pack may be missing for it to be proposed. */
export const UPSELL_TOLERANCE = 0.2;

export interface AdvisedLine {
  productId: string;
  unitCode: string;
  quantity: number;
  conversionFactor?: number;
  priceLocked?: boolean;
}

/** Advice to take a cart line in a larger presentation. */
export interface PresentationSwap {
  /** "saving": cheaper; "upsell": little is missing for a full pack. */
  kind: 'saving' | 'upsell';
  lineIndex: number;
  productId: string;
  fromUnitCode: string;
  fromQuantity: number;
  toUnitCode: string;
  toQuantity: number;
  toFactor: number;
  /** What stays in the line's own unit. */
  remainderQuantity: number;
  amountNow: number;
  amountSwapped: number;
  /** In the line's unit; 0 for a saving. */
  missingQuantity: number;
  saving: number;
  extraCost: number;
}

/** Quotients of decimals fall a hair beside whole numbers. */
const isWhole = (value: number) => Math.abs(value - Math.round(value)) <= 1e-9;

type AmountOf = (productId: string, unitCode: string, quantity: number) => number;

function swapFor(
  line: AdvisedLine,
  lineIndex: number,
  pack: Pick<ProductPresentation, 'unitCode' | 'conversionFactor'>,
  amountOf: AmountOf,
): PresentationSwap | undefined {
  const { productId, unitCode, quantity, conversionFactor: factor = 1 } = line;
  const packFactor = pack.conversionFactor;
  const baseQuantity = roundMoney(quantity * factor);
  const fullPacks = wholeTimes(baseQuantity, packFactor);
  if (fullPacks === 0 && baseQuantity < packFactor * (1 - UPSELL_TOLERANCE)) return undefined;

  const packs = Math.max(1, fullPacks);
  const baseRemainder = fullPacks > 0 ? roundMoney(baseQuantity - fullPacks * packFactor) : 0;
  const remainder = roundMoney(baseRemainder / factor);
  if (remainder > 0 && factor !== 1 && !isWhole(remainder)) return undefined;

  const amountNow = roundMoney(amountOf(productId, unitCode, quantity));
  const amountSwapped = roundMoney(
    amountOf(productId, pack.unitCode, packs) + (remainder > 0 ? amountOf(productId, unitCode, remainder) : 0),
  );
  const saving = roundMoney(amountNow - amountSwapped);
  const swap = {
    lineIndex,
    productId,
    fromUnitCode: unitCode,
    fromQuantity: quantity,
    toUnitCode: pack.unitCode,
    toQuantity: packs,
    toFactor: packFactor,
    remainderQuantity: remainder,
    amountNow,
    amountSwapped,
  };
  if (saving >= MIN_SWAP_SAVING) return { ...swap, kind: 'saving', missingQuantity: 0, saving, extraCost: 0 };
  if (fullPacks > 0) return undefined;
  const missingQuantity = roundMoney((packFactor - baseQuantity) / factor);
  return { ...swap, kind: 'upsell', missingQuantity, saving: 0, extraCost: Math.max(0, -saving) };
}

/** The one swap worth proposing for the whole cart: the largest saving, else the cheapest full pack. */
export function suggestPresentationSwap(
  lines: readonly AdvisedLine[],
  presentationsOf: (productId: string) => readonly Pick<ProductPresentation, 'unitCode' | 'conversionFactor'>[],
  amountOf: AmountOf,
  isExcluded: (productId: string) => boolean = () => false,
): PresentationSwap | undefined {
  let saving: PresentationSwap | undefined;
  let upsell: PresentationSwap | undefined;
  lines.forEach((line, lineIndex) => {
    const factor = line.conversionFactor ?? 1;
    if (line.priceLocked || isExcluded(line.productId) || !(factor > 0) || !(line.quantity > 0)) return;
    for (const pack of presentationsOf(line.productId)) {
      if (pack.conversionFactor <= factor || pack.unitCode === line.unitCode) continue;
      const swap = swapFor(line, lineIndex, pack, amountOf);
      if (swap?.kind === 'saving' && swap.saving > (saving?.saving ?? 0)) saving = swap;
      if (swap?.kind === 'upsell' && (!upsell || swap.extraCost < upsell.extraCost)) upsell = swap;
    }
  });
  return saving ?? upsell;
}

/** What changes in the cart, without the reasons. */
export type SwapToApply = Pick<
  PresentationSwap,
  'lineIndex' | 'productId' | 'fromUnitCode' | 'toUnitCode' | 'toQuantity' | 'toFactor' | 'remainderQuantity'
>;

/** The cart with the advice taken: what it adds joins an unlocked line of the same unit, if there is one. */
export function applyPresentationSwap<Line extends AdvisedLine>(
  lines: readonly Line[],
  swap: SwapToApply,
  makeLine: (unitCode: string, factor: number, quantity: number) => Line,
): Line[] {
  const { lineIndex, productId } = swap;
  const cart = lines.filter((_, index) => index !== lineIndex);
  const add = (unitCode: string, factor: number, quantity: number) => {
    if (!(quantity > 0)) return;
    const index = cart.findIndex(
      (line) => !line.priceLocked && line.productId === productId && line.unitCode === unitCode,
    );
    const line = cart[index];
    if (line) cart[index] = { ...line, quantity: roundMoney(line.quantity + quantity) };
    else cart.push(makeLine(unitCode, factor, quantity));
  };
  add(swap.toUnitCode, swap.toFactor, swap.toQuantity);
  add(swap.fromUnitCode, lines[lineIndex]?.conversionFactor ?? 1, swap.remainderQuantity);
  return cart;
}
