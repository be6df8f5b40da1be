import { onBeforeUnmount, proxyRefs, ref, shallowRef } from 'vue';
import type { Counting, CountLine, CountLineInput } from '../../../../core/types/adjustments';
import { formatError } from '../../../stores/format-error';

/** A line as it is counted or corrected. Its id is made here: sent twice, it is still one line. */
export type CountedLine = Omit<CountLine, keyof Counting> & Partial<Counting>;

/** As it is sent: who counted it when, and whether it is registered, only the core says. */
export function asCounted(counted: CountedLine): CountLineInput {
  const { countedBy, countedAt, countedAfter, correctedAt, correctedAfter, appliedAt, ...line } = counted;
  return line;
}

export interface LineChange {
  productId: string;
  line: CountedLine;
}

/** Whoever steps a quantity up presses several times; the core hears of it once. */
const STEPS_END_MS = 700;

/**
 * What was counted or corrected and isn't in the core yet. The screen shows these lines in place of the saved ones.
 * One saving runs at a time; what changes meanwhile goes with the next one, and what is refused stays and can be sent
 * again. `send` answers what shows the saved lines: they take over in one drawing.
 */
export function useUnsavedLines<Change extends LineChange>(send: (changes: readonly Change[]) => Promise<() => void>) {
  const lines = shallowRef<ReadonlyMap<string, Change>>(new Map());
  const error = ref('');
  let queue: Promise<unknown> = Promise.resolve();
  let timer: ReturnType<typeof setTimeout> | undefined;

  const keep = (holds: (change: Change) => boolean) => {
    lines.value = new Map([...lines.value].filter(([, change]) => holds(change)));
  };

  async function sendAll() {
    const changes = [...lines.value.values()];
    if (changes.length === 0) return;
    const show = await send(changes);
    show();
    keep((change) => !changes.includes(change));
  }

  /** Fails with the core's refusal. */
  function save() {
    clearTimeout(timer);
    error.value = '';
    const saving = queue.then(sendAll);
    queue = saving.catch(() => undefined);
    return saving;
  }

  async function trySave() {
    await save().catch((failure) => {
      error.value = formatError(failure);
    });
  }

  onBeforeUnmount(() => {
    if (lines.value.size > 0) void trySave();
  });

  return proxyRefs({
    ...{ lines, error, save },
    put(change: Change, steps = false) {
      lines.value = new Map(lines.value).set(change.line.lineId, change);
      clearTimeout(timer);
      if (steps) timer = setTimeout(trySave, STEPS_END_MS);
      else void trySave();
    },
    /** Settles once the core can no longer be about to hear of the line. */
    async drop(lineId: string) {
      keep(({ line }) => line.lineId !== lineId);
      await queue;
    },
  });
}
