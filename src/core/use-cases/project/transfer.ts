import type { TransferReadModel } from '../../types/transfers';
import { observeNumber } from './numbers';
import { type Projection, savesWhole } from './projection';

const saved = savesWhole<TransferReadModel>(
  'transfer',
  {
    transferId: 'text',
    sourceLocationId: 'text',
    destinationLocationId: 'text',
    status: 'text',
    lines: 'records',
    createdAt: 'text',
  },
  async (store, transfer) => {
    await observeNumber(store, transfer.tenantId, 'transfer', transfer.internalNumber);
    await store.saveTransfer(transfer);
  },
);

export const transfer: Projection = {
  TransferCompleted: saved,
  TransferShipped: saved,
  TransferReceived: saved,
  TransferCancelled: saved,
  DispatchGuideIssued: saved,
};
