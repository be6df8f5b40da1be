import type { RevaluationRun, RevaluationSaleDiff } from '../../types/revaluation';
import { type Projection, wholeRecord } from './projection';

export const revaluation: Projection<'revaluation'> = {
  /** The sales that got a new cost have events of their own. */
  async RevaluationRunCompleted(store, event) {
    const { diffs, ...run } = wholeRecord<RevaluationRun & { diffs?: unknown }>(
      event.payload,
      { runId: 'text', startedAt: 'text', finishedAt: 'text' },
      event,
    );
    const changed = Array.isArray(diffs) ? diffs : [];
    await store.saveRevaluationRun(run);
    await store.appendRevaluationSaleDiffs(
      changed.map((diff) =>
        wholeRecord<RevaluationSaleDiff>(
          diff,
          { diffId: 'text', runId: 'text', saleId: 'text', recordedAt: 'text' },
          event,
        ),
      ),
    );
    return true;
  },
};
