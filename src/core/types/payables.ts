import type { CommandBase } from './actor';
import type { AgingBuckets } from './customers';
import type { SupplierInvoiceReadModel } from './supplier-invoices';

/** "detraction" goes to the supplier's account at the Banco de la Nación; "credit_note" moves no money. */
export type SupplierPaymentKind = 'supplier' | 'detraction' | 'credit_note';

export interface SupplierPaymentReadModel {
  tenantId: string;
  paymentId: string;
  supplierId: string;
  /** An advance on that order. */
  purchaseOrderId?: string;
  invoiceId?: string;
  amount: number;
  methodCode: string;
  kind: SupplierPaymentKind;
  /** The till from which it was paid. */
  sessionId?: string;
  terminalId: string;
  reference?: string;
  note?: string;
  authorizedBy?: string;
  /** It was paid without a supervisor's consent. A supervisor still has to approve it. */
  pendingApproval?: boolean;
  approvedBy?: string;
  approvedAt?: string;
  createdAt: string;
  createdBy: string;
}

/** "note": credit without a return; "refund": paid back in money; "writeoff": given up. */
export type SupplierCreditEntryKind = 'note' | 'refund' | 'writeoff';

export interface SupplierCreditEntryReadModel {
  tenantId: string;
  entryId: string;
  supplierId: string;
  kind: SupplierCreditEntryKind;
  amount: number;
  /** Of a note: "correction", "rebate", "prompt_payment" or "other". */
  origin?: string;
  number?: string;
  reason?: string;
  sessionId?: string;
  terminalId: string;
  createdAt: string;
  createdBy: string;
}

export interface SupplierCreditNote {
  supplierId: string;
  /** For a credit note without a return: the id of its entry. */
  supplierReturnId: string;
  number?: string;
  amount: number;
  at: string;
  returnNumber?: string;
}

export interface SupplierCredit {
  credited: number;
  applied: number;
  refunded: number;
  writtenOff: number;
  available: number;
}

/** An invoice owed on credit, with what the payments so far cover of it. */
export interface ImputedInvoice {
  invoice: SupplierInvoiceReadModel;
  debt: number;
  paid: number;
  open: number;
}

/** An advance on an order that now counts as a payment of an invoice. */
export interface SettledAdvance {
  payment: SupplierPaymentReadModel;
  invoiceId: string;
  invoiceNumber: string;
}

export interface SupplierApRow {
  supplierId: string;
  name: string;
  taxId?: string;
  billed: number;
  /** Money paid towards the debt, without credit notes and without deposits of detracciones. */
  paid: number;
  credited: number;
  creditApplied: number;
  balance: number;
  /** Money paid beyond all that was billed, for example in advance or twice by mistake. It pays the next invoice. */
  paidBeyond: number;
  /** Credit that the shop can still use. */
  credit: number;
  overdue: number;
}

export interface SupplierAgingRow extends AgingBuckets {
  supplierId: string;
  name: string;
  total: number;
}

/** An invoice owed on credit. */
export interface SupplierCharge {
  invoiceId: string;
  number: string;
  date: string;
  dueDate: string;
  amount: number;
  /** The part that is paid into the supplier's account at the Banco de la Nación. `amount` doesn't include it. */
  detraction: number;
  paid: number;
  open: number;
}

export interface SupplierStatement extends Omit<SupplierApRow, 'overdue'> {
  charges: SupplierCharge[];
  creditEntries: SupplierCreditEntryReadModel[];
  payments: SupplierPaymentReadModel[];
  creditNotes: SupplierCreditNote[];
  settledAdvances: SettledAdvance[];
}

/** An order that can still take an advance. */
export interface OpenPurchaseOrder {
  purchaseOrderId: string;
  supplierId: string;
  internalNumber: string;
  documentNumber?: string;
  createdAt: string;
  total: number;
  paid: number;
  remaining: number;
}

/**
 * A payment to a supplier: on account, for one invoice, or in advance on an order. Credit can be used in the same ways.
 */
export interface RecordSupplierPayment extends CommandBase {
  supplierId: string;
  amount: number;
  /** Absent only for a credit note. */
  methodCode?: string;
  /** Absent: "supplier". */
  kind?: SupplierPaymentKind;
  purchaseOrderId?: string;
  invoiceId?: string;
  reference?: string;
  note?: string;
  /** The supervisor who allowed it. */
  authorizedBy?: string;
  /** No supervisor is present. One reviews the payment later. */
  withoutApproval?: boolean;
}

export interface ApproveSupplierPayment extends CommandBase {
  paymentId: string;
}

/** A credit note that comes from no return of goods. */
export interface RegisterSupplierCreditNote extends CommandBase {
  supplierId: string;
  amount: number;
  origin?: string;
  number?: string;
  reason?: string;
}

/** Credit that the supplier pays back, or that the shop gives up. */
export interface SettleSupplierCredit extends CommandBase {
  supplierId: string;
  kind: Exclude<SupplierCreditEntryKind, 'note'>;
  amount: number;
  reason?: string;
  /** The cash session that received the money, paid by `methodCode`. */
  sessionId?: string;
  methodCode?: string;
  reference?: string;
}
