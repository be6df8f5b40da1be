import type { PromotionReadModel } from '../../types/promotions';
import { type Expected, type Projection, type Projector, wholeRecord } from './projection';

const EXPECTED: Expected<PromotionReadModel> = {
  promotionId: 'text',
  startsAt: 'text',
  endsAt: 'text',
  benefit: 'text',
  value: 'number',
  productIds: 'texts',
  categoryIds: 'texts',
  locationIds: 'texts',
};

/**
 * Each terminal counts by itself the units that it sold under the cap. An edit doesn't switch a promotion on or off,
 * and a switch doesn't edit it: the person who did one may not have heard of the other.
 */
const saved =
  (change: (known: PromotionReadModel, told: PromotionReadModel) => PromotionReadModel): Projector =>
  async (store, event) => {
    const told = wholeRecord(event.payload, EXPECTED, event);
    const known = await store.getPromotionById(told.promotionId);
    await store.savePromotion(
      known ? { ...change(known, told), unitsUsed: known.unitsUsed } : { ...told, unitsUsed: 0 },
    );
    return true;
  };

const edited = saved((known, told) => ({ ...told, active: known.active }));
const switched = saved((known, { active, updatedAt }) => ({ ...known, active, updatedAt }));

export const promotion: Projection<'promotion'> = {
  PromotionCreated: edited,
  PromotionUpdated: edited,
  PromotionActivated: switched,
  PromotionDeactivated: switched,
};
