import type {
  OpenPurchaseOrder,
  RecordSupplierPayment,
  RegisterSupplierCreditNote,
  SettleSupplierCredit,
  SupplierAgingRow,
  SupplierApRow,
  SupplierCreditEntryReadModel,
  SupplierPaymentReadModel,
  SupplierStatement,
} from '../payables';
import type { CreateSupplierReturn, ResolveSupplierReturn, SupplierReturnView } from '../supplier-returns';
import type { PackingTable, Request } from './form';

/** What the shop owes its suppliers, what it paid them and what it sent back to them. */
export interface PayablesOperations {
  recordSupplierPayment(payment: Request<RecordSupplierPayment>): SupplierPaymentReadModel;
  approveSupplierPayment(paymentId: string): SupplierPaymentReadModel;
  registerSupplierCreditNote(note: Request<RegisterSupplierCreditNote>): SupplierCreditEntryReadModel;
  settleSupplierCredit(settlement: Request<SettleSupplierCredit>): SupplierCreditEntryReadModel;
  /** Oldest first; all, or those that a supervisor has yet to look at. */
  listSupplierPayments(pendingOnly?: boolean): SupplierPaymentReadModel[];
  listSupplierBalances(): SupplierApRow[];
  listSupplierAging(): SupplierAgingRow[];
  getSupplierStatement(supplierId: string): SupplierStatement | null;
  /** Orders that can still take an advance, oldest first. */
  listOpenPurchaseOrders(): OpenPurchaseOrder[];

  /** Newest first. */
  listSupplierReturns(): SupplierReturnView[];
  createSupplierReturn(goods: Request<CreateSupplierReturn>): SupplierReturnView;
  resolveSupplierReturn(answer: Request<ResolveSupplierReturn>): SupplierReturnView;
}

export const payablesOperations: PackingTable<PayablesOperations> = {
  recordSupplierPayment: 'given',
  approveSupplierPayment: 'given',
  registerSupplierCreditNote: 'given',
  settleSupplierCredit: 'given',
  listSupplierPayments: 'given',
  listSupplierBalances: 'none',
  listSupplierAging: 'none',
  getSupplierStatement: 'given',
  listOpenPurchaseOrders: 'none',
  listSupplierReturns: 'none',
  createSupplierReturn: 'given',
  resolveSupplierReturn: 'given',
};
