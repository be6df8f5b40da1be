import type { ReorderDraftReadModel, ReorderRuleReadModel } from '../../types/reorder';
import { type Projection, read, savesMember, wholeRecord } from './projection';

export const reorderRule: Projection<'reorder_rule'> = {
  async ReorderRuleSet(store, event) {
    const rule = wholeRecord<ReorderRuleReadModel>(
      event.payload,
      {
        productId: 'text',
        locationId: 'text',
        minStock: 'number',
        reorderPoint: 'number',
        targetStock: 'number',
        createdAt: 'text',
      },
      event,
    );
    await store.saveReorderRule({ ...rule, updatedAt: event.deviceTs });
    return true;
  },
};

export const reorderDraft: Projection<'reorder_draft'> = {
  ReorderDraftSaved: savesMember(
    'draft',
    { draftId: 'text', locationId: 'text', lines: 'records', updatedAt: 'text' },
    (store, draft) => store.saveReorderDraft(draft),
  ),
  async ReorderDraftDeleted(store, { tenantId, payload }) {
    const { draftId } = read<Pick<ReorderDraftReadModel, 'draftId'>>(payload, { draftId: 'text' });
    if ((await store.getReorderDraft(draftId))?.tenantId !== tenantId) return false;
    await store.deleteReorderDraft(draftId);
    return true;
  },
};
