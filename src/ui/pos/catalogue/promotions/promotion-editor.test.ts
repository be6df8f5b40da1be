import { expect, test, vi } from 'vitest';
import { h } from 'vue';
import type { PromotionReadModel } from '../../../../core/types/promotions';
import { createTestApp, openTestWindow } from '../../../stores/testing';
import { aProduct, aPromotion } from './testing';
import { type PromotionEditor, usePromotionEditor } from './usePromotionEditor';

vi.stubGlobal('requestIdleCallback', (task: () => void) => setTimeout(task));

let stored: PromotionReadModel[] = [];
const { push } = await openTestWindow({
  listPromotions: () => stored,
  listCatalogue: () => ({ revision: 1, complete: true, products: [aProduct('arroz', 5)] }),
  listCategories: () => [],
  listLocations: () =>
    (['store', 'transit', 'damaged'] as const).map((type) => ({
      ...{ tenantId: 'shop', locationId: type, code: type, name: type, type, active: true },
      ...{ createdAt: '', updatedAt: '' },
    })),
  listPriceLists: () => [],
});
await push({ isInitialized: true });

async function openCopyOf(promotion: PromotionReadModel) {
  stored = [promotion];
  let editor: PromotionEditor | undefined;
  const Editor = {
    setup() {
      editor = usePromotionEditor({ cloneFrom: promotion.promotionId });
      return () => h('p');
    },
  };
  createTestApp(Editor).mount({ parent: null });
  await expect.poll(() => editor?.draft.value).toBe(promotion.value);
  return editor;
}

test('a copy keeps the name that somebody typed; one that tells the offer is made anew', async () => {
  const typed = await openCopyOf(aPromotion({ name: 'Aniversario', value: 15 }));
  expect(typed?.draft.name).toBe('Aniversario');
  const made = await openCopyOf(aPromotion({ name: 'Todo el catálogo · −15%', value: 15 }));
  expect(made?.draft.name).toBe('');
});

test('a shop with one place to sell from is not asked where a promotion runs', async () => {
  const editor = await openCopyOf(aPromotion({ value: 15 }));
  expect(editor?.locations.map(({ locationId }) => locationId)).toEqual(['store']);
});
