import type { FiscalDocument } from '../../types/fiscal';
import type { CreditedDocument, ReceiptCreditNote, SaleReturnReadModel } from '../../types/returns';
import type { SaleReadModel } from '../../types/sales';
import { fiscalOfReceipt, isInForce } from '../document-numbers';
import { roundMoney, sumMoney } from '../rounding';
import { sameNumber } from '../sales/charged-twice';
import { amountsAfterAdvances } from './advances';

/*
 * A credit note changes one document. Most sales have one; a layaway has one for each advance too, and what comes back of
 * it may be more than the last of them says.
 */

/** One credit note of a return, with what it gives back. */
export interface CreditNote {
  fiscal: FiscalDocument;
  /** Absent: the sale's own document, to the whole credit of the return. */
  credits?: CreditedDocument;
  base: number;
  igv: number;
  total: number;
}

/** All credit notes of a return, the one of the sale's last document first. */
export function creditNotesOf({ fiscal, credits, furtherNotes = [], totals }: SaleReturnReadModel): CreditNote[] {
  const taxUpTo = (amount: number) => (totals.total > 0 ? roundMoney((totals.taxTotal * amount) / totals.total) : 0);
  let before = 0;
  return [...(fiscal ? [{ fiscal, credits }] : []), ...furtherNotes].map((note) => {
    const total = roundMoney(note.credits?.amount ?? totals.total);
    const igv = roundMoney(taxUpTo(before + total) - taxUpTo(before));
    before += total;
    return { ...note, base: roundMoney(total - igv), igv, total };
  });
}

/** The same for the receipt on screen and on paper. */
export const notesForReceipt = (saleReturn: SaleReturnReadModel): ReceiptCreditNote[] =>
  creditNotesOf(saleReturn).map((note) => ({ ...note, fiscal: fiscalOfReceipt(note.fiscal) }));

/** Which documents a return gives back, and how much of each: the last one first, up to what is left of it. */
export function documentsToCredit(
  { fiscal, totals, advances = [] }: Pick<SaleReadModel, 'fiscal' | 'totals' | 'advances'>,
  earlier: readonly SaleReturnReadModel[],
  total: number,
): { document: FiscalDocument; amount: number }[] {
  const invoiced = advances.flatMap(({ fiscal: document, amount }) =>
    document && isInForce(document) ? { document, amount } : [],
  );
  const last = amountsAfterAdvances(
    totals,
    invoiced.map(({ amount: importe }) => ({ importe })),
  ).total;
  const documents = [
    ...(fiscal && isInForce(fiscal) ? [{ document: fiscal, amount: last }] : []),
    ...invoiced.reverse(),
  ];
  const notes = earlier.flatMap(creditNotesOf).filter((note) => isInForce(note.fiscal));
  let rest = total;
  return documents.flatMap(({ document, amount }) => {
    const known = notes.filter(({ credits }) => (credits ? sameNumber(credits)(document) : document === fiscal));
    const left = Math.max(0, roundMoney(amount - sumMoney(known.map((note) => note.total))));
    const credited = Math.min(left, rest);
    rest = roundMoney(rest - credited);
    return credited > 0 ? { document, amount: credited } : [];
  });
}

/** What the invoicing service says of one of a return's credit notes. */
export const withCreditNote = (saleReturn: SaleReturnReadModel, fiscal: FiscalDocument): SaleReturnReadModel =>
  saleReturn.furtherNotes?.some((note) => sameNumber(fiscal)(note.fiscal))
    ? {
        ...saleReturn,
        furtherNotes: saleReturn.furtherNotes.map((note) =>
          sameNumber(fiscal)(note.fiscal) ? { ...note, fiscal } : note,
        ),
      }
    : { ...saleReturn, fiscal };
