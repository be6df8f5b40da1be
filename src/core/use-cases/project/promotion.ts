import type { Edited } from '../../types/event-contents';
import type { PromotionReadModel } from '../../types/promotions';
import { afterEdit, type Expected, editedRecord, type Projection, type Projector } from './projection';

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

type Terms = readonly string[];

const GOODS: Terms = ['scope', 'productIds', 'categoryIds'];
const OFFER: Terms = ['benefit', 'value', 'fixedPriceFactor', 'bundleItems', ...GOODS];

/** Terms that mean something only beside each other: an edit of one tells them all. */
const TOGETHER: readonly Terms[] = [
  GOODS,
  ['startsAt', 'endsAt'],
  ['startTime', 'endTime'],
  ['customerScope', 'priceListIds'],
];

/**
 * What somebody else changed meanwhile stays. A percentage holds for any goods, a price only for those that it was made
 * for: it comes with them, and whoever still takes it for a percentage changes neither.
 */
function afterTermsEdited(known: PromotionReadModel, told: Edited<PromotionReadModel>) {
  const { changed, benefit } = told;
  if (!Array.isArray(changed)) return afterEdit(known, told);
  const isTouched = (terms: Terms) => terms.some((term) => changed.includes(term));
  const touched = [...changed, ...TOGETHER.filter(isTouched).flat()];
  const others = touched.filter((term) => !OFFER.includes(term));
  const mayMix = benefit === 'percent' && !isTouched(['benefit']);
  if (isTouched(OFFER) && !mayMix) return afterEdit(known, { ...told, changed: [...others, ...OFFER] });
  return afterEdit(known, { ...told, changed: known.benefit === 'percent' ? touched : others });
}

/**
 * Each terminal counts the units that it sold under the cap by itself. An edit doesn't switch the promotion, nor a switch
 * edit it: who did the one may not have heard of the other.
 */
const saved =
  (change: (known: PromotionReadModel, told: Edited<PromotionReadModel>) => PromotionReadModel): Projector =>
  async (store, event) => {
    const told = editedRecord(EXPECTED, event);
    const known = await store.getPromotionById(told.promotionId);
    const { changed, entries, changedOn, ...created } = told;
    await store.savePromotion(
      known ? { ...change(known, told), unitsUsed: known.unitsUsed } : { ...created, unitsUsed: 0 },
    );
    return true;
  };

const edited = saved((known, told) => ({
  ...afterTermsEdited(known, told),
  active: known.active,
  updatedAt: told.updatedAt,
}));
const switched = saved((known, { active, updatedAt }) => ({ ...known, active, updatedAt }));

export const promotion: Projection<'promotion'> = {
  PromotionCreated: edited,
  PromotionUpdated: edited,
  PromotionActivated: switched,
  PromotionDeactivated: switched,
};
