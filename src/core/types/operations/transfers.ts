import type {
  InterSiteAccountQuery,
  InterSitePairRow,
  InterSiteSettlement,
  RecordInterSiteSettlement,
  VoidInterSiteSettlement,
} from '../inter-site';
import type {
  CancelTransfer,
  ReceiveTransfer,
  RecordDispatchGuide,
  TransferDone,
  TransferReadModel,
  TransferStock,
} from '../transfers';
import type { PackingTable, Request } from './form';

/** Goods on their way between locations, and what the sites owe each other for them. */
export interface TransfersOperations {
  /** The latest hundred and, however old, all that are still on the road; newest first. With an id only that one. */
  listTransfers(transferId?: string): TransferReadModel[];
  transferStock(transfer: Request<TransferStock, 'derivedFrom' | 'restock'>): TransferDone;
  shipTransfer(transfer: Request<TransferStock, 'derivedFrom' | 'restock'>): TransferReadModel;
  receiveTransfer(receipt: Request<ReceiveTransfer>): TransferReadModel;
  cancelTransfer(cancellation: Request<CancelTransfer>): TransferReadModel;
  recordDispatchGuide(issued: Request<RecordDispatchGuide>): TransferReadModel;
  getInterSiteAccount(period?: Request<InterSiteAccountQuery>): InterSitePairRow[];
  recordInterSiteSettlement(settlement: Request<RecordInterSiteSettlement>): InterSiteSettlement;
  voidInterSiteSettlement(settlement: Request<VoidInterSiteSettlement>): InterSiteSettlement;
}

export const transfersOperations: PackingTable<TransfersOperations> = {
  listTransfers: 'given',
  transferStock: 'given',
  shipTransfer: 'given',
  receiveTransfer: 'given',
  cancelTransfer: 'given',
  recordDispatchGuide: 'given',
  getInterSiteAccount: 'given',
  recordInterSiteSettlement: 'given',
  voidInterSiteSettlement: 'given',
};
