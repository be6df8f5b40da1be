import { observeNumber } from './numbers';
import { type Projection, savesMember } from './projection';

export const inventoryTake: Projection<'inventory_take'> = {
  InventoryTakeSaved: savesMember(
    'take',
    { takeId: 'text', documentNumber: 'text', type: 'text', status: 'text', locationIds: 'texts', createdAt: 'text' },
    async (store, take) => {
      await observeNumber(store, take.tenantId, 'inventory_take', take.documentNumber);
      await store.saveInventoryTake(take);
    },
  ),
};
