import type {
  SupplierCredit,
  SupplierCreditEntryReadModel,
  SupplierCreditNote,
  SupplierPaymentReadModel,
} from '../../types/payables';
import type { SupplierReturnView } from '../../types/supplier-returns';
import { roundMoney, sumMoney } from '../rounding';
import { newestFirst } from '../text';

/** The credit notes that ended supplier returns, newest first. */
export const computeSupplierCreditNotes = (returns: readonly SupplierReturnView[]): SupplierCreditNote[] =>
  returns
    .flatMap(({ supplierId, supplierReturnId, documentNumber, status, resolution }) => {
      const amount = roundMoney(resolution?.creditAmount ?? 0);
      if (status !== 'resolved' || resolution?.kind !== 'credit_note' || !(amount > 0)) return [];
      const { creditNoteNumber: number, at } = resolution;
      return [{ supplierId, supplierReturnId, number, amount, at, returnNumber: documentNumber }];
    })
    .sort(newestFirst('at'));

/** The credit notes that came without a return. */
export const creditNotesFromEntries = (entries: readonly SupplierCreditEntryReadModel[]): SupplierCreditNote[] =>
  entries
    .filter(({ kind, amount }) => kind === 'note' && amount > 0)
    .map(({ supplierId, entryId, number, amount, createdAt }) => ({
      supplierId,
      supplierReturnId: entryId,
      number,
      amount: roundMoney(amount),
      at: createdAt,
    }));

/** What one supplier credited the shop, and what is left of it. */
export function computeSupplierCredit(
  creditNotes: readonly SupplierCreditNote[],
  payments: readonly SupplierPaymentReadModel[],
  entries: readonly SupplierCreditEntryReadModel[],
): SupplierCredit {
  const sumOf = <Kind extends string>(records: readonly { kind: Kind; amount: number }[], kind: Kind) =>
    sumMoney(records.filter((one) => one.kind === kind).map(({ amount }) => amount));
  const credited = sumMoney(creditNotes.map(({ amount }) => amount));
  const applied = sumOf(payments, 'credit_note');
  const refunded = sumOf(entries, 'refund');
  const writtenOff = sumOf(entries, 'writeoff');
  return {
    credited,
    applied,
    refunded,
    writtenOff,
    available: roundMoney(credited - applied - refunded - writtenOff),
  };
}
