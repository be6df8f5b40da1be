import type { AttributeDefinitionReadModel } from '../../types/attributes';
import { changes, listedRecord, type Projection, type Shelf } from './projection';

const shelf: Shelf<AttributeDefinitionReadModel> = {
  id: 'attributeId',
  find: (store, id) => store.getAttributeDefinitionById(id),
  // Only lists have values, and a new list has none yet.
  save: (store, { values = [], ...definition }) =>
    store.saveAttributeDefinition({ ...definition, values: definition.dataType === 'list' ? values : [] }),
};

const { created, updated, activated, deactivated } = listedRecord(
  shelf,
  { attributeId: 'text', code: 'text', name: 'text', dataType: 'text', appliesToCategoryIds: 'texts' },
  ({ values }) => ({ values }),
);

export const attribute: Projection<'attribute'> = {
  AttributeDefined: created,
  AttributeUpdated: updated,
  AttributeActivated: activated,
  AttributeDeactivated: deactivated,
  // Products refer to the value's id. So it is added even if this terminal has the same word under another id.
  AttributeValueAdded: changes(shelf, { valueId: 'text', value: 'text' }, (known, { valueId, value }, { deviceTs }) =>
    known.values.some((entry) => entry.valueId === valueId)
      ? null
      : { ...known, values: [...known.values, { valueId, value, active: true }], updatedAt: deviceTs },
  ),
  AttributeValueDeactivated: changes(shelf, { valueId: 'text' }, (known, { valueId }, { deviceTs }) => ({
    ...known,
    values: known.values.map((entry) => (entry.valueId === valueId ? { ...entry, active: false } : entry)),
    updatedAt: deviceTs,
  })),
};
