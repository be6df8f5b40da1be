import type { CoreContext } from '../../../../core/types/context';
import type { Asynchronous, Request } from '../../../../core/types/operations/form';
import type { TransfersOperations } from '../../../../core/types/operations/transfers';
import type { TransferStock } from '../../../../core/types/transfers';
import { recordInterSiteSettlement, voidInterSiteSettlement } from '../../../../core/use-cases/accounts/inter-site';
import { cancelTransfer, receiveTransfer } from '../../../../core/use-cases/stock/transfer-arrivals';
import { recordDispatchGuide, shipTransfer, transferStock } from '../../../../core/use-cases/stock/transfers';
import type { CoreService } from '../core-service';
import { command, commandWithSeries, heavyActorQuery, own, raising, signedWithSeries, storeRead } from '../forms';

const SHOWN_TRANSFERS = 100;

export const transfers = (service: CoreService): Asynchronous<TransfersOperations> => {
  const dispatch = <Answer>(run: (core: CoreContext, command: TransferStock) => Promise<Answer>) =>
    raising(service, async (request: Request<TransferStock, 'derivedFrom' | 'restock'>) => {
      service.assertLocationAllowed(
        request.sourceLocationId,
        'No estás habilitado para despachar desde ese almacén de origen.',
      );
      // With `derivedFrom` the worker's rights aren't checked. Only the core's own commands may set it, for a transfer
      // that belongs to another document.
      const transfer = { ...(await signedWithSeries(service, request)), derivedFrom: undefined };
      return run(service.requireContext(), transfer);
    });
  return {
    listTransfers: storeRead(service, async (store, tenantId, transferId?: string) => {
      if (transferId) return [await own(store.getTransferById(transferId), tenantId)].filter((found) => found !== null);
      const latest = await store.listLatestTransfers(tenantId, SHOWN_TRANSFERS);
      const shown = new Set(latest.map(({ transferId }) => transferId));
      const underWay = await store.listTransfersByStatus(tenantId, ['shipped', 'partially_received']);
      return [...latest, ...underWay.reverse().filter(({ transferId }) => !shown.has(transferId))];
    }),
    transferStock: dispatch(transferStock),
    shipTransfer: dispatch(shipTransfer),
    receiveTransfer: raising(service, command(service, receiveTransfer)),
    cancelTransfer: raising(service, command(service, cancelTransfer)),
    recordDispatchGuide: raising(service, command(service, recordDispatchGuide)),
    getInterSiteAccount: heavyActorQuery(service, 'getInterSiteAccount'),
    recordInterSiteSettlement: commandWithSeries(service, recordInterSiteSettlement),
    voidInterSiteSettlement: command(service, voidInterSiteSettlement),
  };
};
