import type { LandedCostReadModel } from '../../../../core/types/landed-costs';

export const landedCostCode = ({ internalNumber, landedCostId }: LandedCostReadModel) =>
  internalNumber || `CD-${landedCostId.slice(-6).toUpperCase()}`;

/** Other terminals may know states that this version doesn't: what is neither applied nor a draft was taken back. */
export const landedStatusLabel = (status: string) =>
  ({ applied: 'Aplicado', draft: 'Borrador' })[status] ?? 'Revertido';

const withMore = (first: string, more: number) => (more > 0 ? `${first} +${more}` : first);

/** What a document is about, as far as a row has room for it. */
export function landedCostSummary({ lines, purchaseLabel }: Pick<LandedCostReadModel, 'lines' | 'purchaseLabel'>) {
  const [first] = lines;
  const suppliers = [...new Set(lines.map(({ supplierName }) => supplierName?.trim() ?? '').filter(Boolean))];
  const [supplier] = suppliers;
  const receipts = purchaseLabel
    .split(' · ')
    .map((label) => label.trim())
    .filter(Boolean);
  return {
    concept: first ? withMore(first.concept, lines.length - 1) : '—',
    /** None of them is named: the money went from hand to hand. */
    supplier: supplier && withMore(supplier, suppliers.length - 1),
    receipts: receipts.slice(0, 2),
    moreReceptions: Math.max(0, receipts.length - 2),
  };
}

/** It may have been spread anew since, once the price of some goods was known. */
export const appliedAt = ({ appliedAt, createdAt }: Pick<LandedCostReadModel, 'appliedAt' | 'createdAt'>) =>
  appliedAt ?? createdAt;
