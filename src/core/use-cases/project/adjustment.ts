import { afterCountEvent, afterSaving } from '../../domain/stock/count-capture';
import type { AdjustmentReadModel, CountEvents } from '../../types/adjustments';
import { settleRegisteredTwice } from '../stock/registered-twice';
import { observeNumber } from './numbers';
import { changes, type Expected, type Projection, type Shelf, savesMember } from './projection';

const shelf: Shelf<AdjustmentReadModel> = {
  id: 'adjustmentId',
  find: (store, id) => store.getAdjustmentById(id),
  save: (store, adjustment) => store.saveAdjustment(adjustment),
};

const counted = <Type extends keyof CountEvents>(type: Type, expected: Expected<CountEvents[Type]>) =>
  changes<AdjustmentReadModel, CountEvents[Type]>(shelf, expected, (known, content) =>
    afterCountEvent(known, type, content),
  );

export const adjustment: Projection<'adjustment'> = {
  AdjustmentSaved: savesMember(
    'adjustment',
    {
      adjustmentId: 'text',
      documentNumber: 'text',
      locationId: 'text',
      reason: 'text',
      status: 'text',
      items: 'records',
      createdAt: 'text',
    },
    async (store, document) => {
      await observeNumber(store, document.tenantId, 'adjustment', document.documentNumber);
      const known = await store.getAdjustmentById(document.adjustmentId);
      await store.saveAdjustment(known ? afterSaving(known, document) : document);
      await settleRegisteredTwice(store, document.adjustmentId);
    },
  ),
  AdjustmentCountLinesAdded: counted('AdjustmentCountLinesAdded', { items: 'records' }),
  AdjustmentCountLineRemoved: counted('AdjustmentCountLineRemoved', { lineIds: 'texts' }),
  AdjustmentCountLineTracesSet: counted('AdjustmentCountLineTracesSet', { lineId: 'text' }),
  AdjustmentUnidentifiedAdded: changes<AdjustmentReadModel, CountEvents['AdjustmentUnidentifiedAdded']>(
    shelf,
    { lines: 'records' },
    (known, { adjustmentId, lines }) => {
      // A terminal may follow its own count again, on top of what another one did to the sheet.
      const held = new Set(known.unidentified?.map((line) => line.lineId));
      const added = lines.filter((line) => !held.has(line.lineId));
      return afterCountEvent(known, 'AdjustmentUnidentifiedAdded', { adjustmentId, lines: added });
    },
  ),
  AdjustmentUnidentifiedResolved: counted('AdjustmentUnidentifiedResolved', { lineId: 'text', patch: 'record' }),
  AdjustmentLinesApplied: counted('AdjustmentLinesApplied', { lineIds: 'texts', appliedAt: 'text' }),
};
