import type { TaxAffectation } from '../types/products';
import type { TaxRegime } from '../types/tenant-config';
import { roundMoney, roundQuantity, sumMoney } from './rounding';

export const IGV_STANDARD_RATE = 0.18;

export const TAX_AFFECTATIONS: readonly TaxAffectation[] = ['gravado', 'exonerado', 'inafecto'];

/** In soles. A sale above it asks for the buyer's DNI or RUC. */
export const DEFAULT_CUSTOMER_DOC_THRESHOLD = 700;

const AFFECTATIONS: Record<TaxAffectation, { rate: number; sunatCode: string; label: string }> = {
  gravado: { rate: IGV_STANDARD_RATE, sunatCode: '10', label: 'Gravado (IGV 18%)' },
  exonerado: { rate: 0, sunatCode: '20', label: 'Exonerado (0%)' },
  inafecto: { rate: 0, sunatCode: '30', label: 'Inafecto (0%)' },
};

/** A stored product may have a tax treatment that this table doesn't know. It counts as "inafecto". */
const rowOf = (affectation: TaxAffectation) => AFFECTATIONS[affectation] ?? AFFECTATIONS.inafecto;

export const rateForAffectation = (affectation: TaxAffectation) => rowOf(affectation).rate;
export const sunatAffectationCode = (affectation: TaxAffectation) => rowOf(affectation).sunatCode;
export const affectationLabel = (affectation: TaxAffectation) => rowOf(affectation).label;

export const affectationForRate = (rate: number): TaxAffectation => (rate > 0 ? 'gravado' : 'inafecto');

/**
 * Taxable base, IGV and total of a line. `lineAmount` replaces quantity × price if the line's amount was fixed in
 * another way, for example by a promotion that covers only part of the line.
 */
export function splitLineTax(
  quantity: number,
  unitPrice: number,
  rate: number,
  pricesIncludeTax: boolean,
  lineAmount = quantity * unitPrice,
) {
  if (pricesIncludeTax) {
    const lineTotal = roundMoney(lineAmount);
    const lineSubtotal = roundMoney(lineTotal / (1 + rate));
    return { lineSubtotal, lineTax: roundMoney(lineTotal - lineSubtotal), lineTotal };
  }
  const lineSubtotal = roundMoney(lineAmount);
  const lineTax = roundMoney(lineAmount * rate);
  return { lineSubtotal, lineTax, lineTotal: roundMoney(lineSubtotal + lineTax) };
}

/** The sum of a document's lines without IGV. */
export const untaxedAmount = (lines: readonly { lineTotal: number; taxRate?: number }[]) =>
  sumMoney(lines.filter(({ taxRate }) => taxRate === 0).map(({ lineTotal }) => lineTotal));

/** Whether the business gets back the IGV that it pays on purchases. If it doesn't, the IGV is part of the cost. */
export const igvCreditActiveFor = (regime?: TaxRegime) => !regime || regime === 'general' || regime === 'rer';

export const displayCostGross = (cost: number, rate: number, include: boolean) =>
  roundMoney(include ? cost * (1 + rate) : cost);

/**
 * What people paid, and typed, for goods with this stored cost. It has four decimals, since goods may be sold by the
 * gram.
 */
export const paidFromStored = (cost: number, rate: number, igvCredit: boolean) =>
  roundQuantity(igvCredit ? cost * (1 + rate) : cost);

/** A stored cost that can be compared with the sale price of the same unit: both with the IGV, or both without. */
export const costBesidePrice = (
  cost: number,
  rate: number,
  { taxRegime, salePricesIncludeIgv = true }: { taxRegime?: TaxRegime; salePricesIncludeIgv?: boolean },
) => displayCostGross(cost, rate, igvCreditActiveFor(taxRegime) && salePricesIncludeIgv);

/** Not rounded: costs keep more decimals than money. */
export const storedCostFromGross = (grossCost: number, rate: number, included: boolean) =>
  included ? grossCost / (1 + rate) : grossCost;

/** Whether a receipt of this total should name its buyer by DNI or RUC and doesn't. */
export const needsCustomerDoc = (
  total: number,
  docNumber?: string | null,
  threshold: number = DEFAULT_CUSTOMER_DOC_THRESHOLD,
) => total > threshold && !docNumber?.trim();
