import type { ReceiptDetail, ReceiptKind } from '../receipts';
import type { PackingTable } from './form';

/** Reading a document as a whole. */
export interface ReceiptsOperations {
  getReceipt(kind: ReceiptKind, id: string): ReceiptDetail | null;
}

export const receiptsOperations: PackingTable<ReceiptsOperations> = {
  getReceipt: ['kind', 'id'],
};
