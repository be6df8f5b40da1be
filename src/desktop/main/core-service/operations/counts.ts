import type { CreateAdjustment } from '../../../../core/types/adjustments';
import type { CountsOperations } from '../../../../core/types/operations/counts';
import type { Asynchronous, Request } from '../../../../core/types/operations/form';
import {
  approveAdjustment,
  createAdjustment,
  rejectAdjustment,
  requestRecount,
  submitAdjustment,
} from '../../../../core/use-cases/stock/adjustments';
import {
  addAdjustmentCountLines,
  captureCount,
  removeAdjustmentCountLine,
  resolveUnidentified,
  setCountLineTraces,
} from '../../../../core/use-cases/stock/count-capture';
import {
  approveTakeProducts,
  closeInventoryTake,
  createInventoryTake,
} from '../../../../core/use-cases/stock/inventory-takes';
import { closeInitialLoad, reopenInitialLoad } from '../../../../core/use-cases/stock/locations';
import type { CoreService } from '../core-service';
import { command, commandWithSeries, heavyTenantQuery, own, raising, storeRead } from '../forms';

export const counts = (service: CoreService): Asynchronous<CountsOperations> => {
  const create = commandWithSeries(service, createAdjustment);
  return {
    listAdjustments: heavyTenantQuery(service, 'listAdjustments'),
    listTakeSheets: heavyTenantQuery(service, 'listTakeSheets'),
    getAdjustment: storeRead(service, (store, tenantId, adjustmentId: string) =>
      own(store.getAdjustmentById(adjustmentId), tenantId),
    ),
    listCountDifferences: heavyTenantQuery(service, 'listCountDifferences'),
    createAdjustment: raising(service, async (adjustment: Request<CreateAdjustment>) => {
      service.assertLocationAllowed(adjustment.locationId, 'No estás habilitado para ajustar ese almacén.');
      return create(adjustment);
    }),
    submitAdjustment: raising(service, command(service, submitAdjustment)),
    approveAdjustment: raising(service, command(service, approveAdjustment)),
    rejectAdjustment: raising(service, command(service, rejectAdjustment)),
    requestRecount: raising(service, commandWithSeries(service, requestRecount)),
    addAdjustmentCountLines: raising(service, command(service, addAdjustmentCountLines)),
    removeAdjustmentCountLine: raising(service, command(service, removeAdjustmentCountLine)),
    setCountLineTraces: raising(service, command(service, setCountLineTraces)),
    captureCount: raising(service, commandWithSeries(service, captureCount)),
    resolveUnidentified: raising(service, command(service, resolveUnidentified)),
    listInventoryTakes: storeRead(service, (store, tenantId) => store.listInventoryTakes(tenantId)),
    getInventoryTake: storeRead(service, (store, tenantId, takeId: string) =>
      own(store.getInventoryTakeById(takeId), tenantId),
    ),
    createInventoryTake: raising(service, commandWithSeries(service, createInventoryTake)),
    approveTakeProducts: raising(service, command(service, approveTakeProducts)),
    closeInventoryTake: raising(service, command(service, closeInventoryTake)),
    closeInitialLoad: raising(service, command(service, closeInitialLoad)),
    reopenInitialLoad: raising(service, command(service, reopenInitialLoad)),
  };
};
