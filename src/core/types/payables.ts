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
  /** Paid without a supervisor's consent, which is still to come. */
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
  /** Of a note without a return: its entry. */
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

/** An invoice with what the payments so far cover of it. */
export interface ImputedInvoice {
  invoice: SupplierInvoiceReadModel;
  debt: number;
  paid: number;
  open: number;
}

/** An advance on an order that has since been counted into an invoice. */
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
  paid: number;
  credited: number;
  creditApplied: number;
  balance: number;
  credit: number;
  overdue: number;
}

export interface SupplierAgingRow {
  supplierId: string;
  name: string;
  notDue: number;
  b0_30: number;
  b31_60: number;
  b61_90: number;
  b90plus: number;
  total: number;
}

export interface SupplierCharge {
  invoiceId: string;
  number: string;
  date: string;
  dueDate: string;
  amount: number;
  detraction: number;
  paid: number;
  open: number;
}

export interface SupplierStatement {
  supplierId: string;
  name: string;
  taxId?: string;
  billed: number;
  paid: number;
  credited: number;
  creditApplied: number;
  balance: number;
  credit: number;
  charges: SupplierCharge[];
  creditEntries: SupplierCreditEntryReadModel[];
  payments: SupplierPaymentReadModel[];
  creditNotes: SupplierCreditNote[];
  settledAdvances: SettledAdvance[];
}

/** An order that can still take an advance. */
export interface OpenPurchaseOrder {
  purchaseOrderId: string;
  internalNumber: string;
  documentNumber?: string;
  createdAt: string;
  total: number;
  paid: number;
  remaining: number;
}
