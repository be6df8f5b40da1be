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

/** Each terminal counts the units that it sold under the cap by itself. */
const saved: Projector = async (store, event) => {
  const promotion = wholeRecord(event.payload, EXPECTED, event);
  const known = await store.getPromotionById(promotion.promotionId);
  await store.savePromotion({ ...promotion, unitsUsed: known?.unitsUsed ?? 0 });
  return true;
};

export const promotion: Projection<'promotion'> = {
  PromotionCreated: saved,
  PromotionUpdated: saved,
  PromotionActivated: saved,
  PromotionDeactivated: saved,
};
