import type { InventoryTakeReadModel } from '../../types/inventory-takes';
import { observeNumber } from './numbers';
import { type Projection, savesWhole } from './projection';

export const inventoryTake: Projection = {
  InventoryTakeSaved: savesWhole<InventoryTakeReadModel>(
    'take',
    { takeId: 'text', documentNumber: 'text', type: 'text', status: 'text', locationIds: 'texts', createdAt: 'text' },
    async (store, take) => {
      await observeNumber(store, take.tenantId, 'inventory_take', take.documentNumber);
      await store.saveInventoryTake(take);
    },
  ),
};
