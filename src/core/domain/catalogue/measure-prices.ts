import type { ProductAttributeAssignment } from '../../types/attributes';
import type { ProductReadModel } from '../../types/products';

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
