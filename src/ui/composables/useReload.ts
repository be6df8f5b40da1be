import { onActivated, onDeactivated, onMounted, onUnmounted, ref, watch } from 'vue';
import { formatError } from '../stores/format-error';
import { usePos } from '../stores/pos-store';
import { type DataArea, onDataChange } from './refresh-events';

interface ReloadOptions {
  /** Changes of these areas call for a new reading, beside every change of the core's `dataVersion`. */
  areas?: readonly DataArea[];
  /** Reads at every return to the front, whether or not something changed. */
  everyShow?: boolean;
  /** For a screen that must know while it is hidden, because it writes its tab's title. */
  whileHidden?: boolean;
  /** False for a screen that follows its areas and its own calls only. */
  dataVersion?: boolean;
}

/**
 * Keeps a screen's data fresh: `load` runs when the screen is first shown and again after each change. A tab in the
 * background only notes that it is stale and reads when it comes to the front, so that a change doesn't set sixteen
 * screens reading at once. One reading runs at a time; changes in the meantime bring one more after it, so the newest
 * answer always arrives last.
 *
 * `reload` never fails: what went wrong stands in `error`, as the text to show.
 */
export function useReload(load: () => Promise<unknown>, options: ReloadOptions = {}) {
  const pos = usePos();
  const loading = ref(false);
  const error = ref('');
  let shown = true;
  let stale = false;
  let running: Promise<void> | undefined;

  async function readUntilFresh() {
    loading.value = true;
    while (stale) {
      stale = false;
      try {
        await load();
        error.value = '';
      } catch (failure) {
        error.value = formatError(failure);
      }
    }
    loading.value = false;
    running = undefined;
  }

  function reload(): Promise<void> {
    if (!pos.isInitialized) return Promise.resolve();
    stale = true;
    running ??= readUntilFresh();
    return running;
  }

  function changed() {
    if (shown || options.whileHidden) void reload();
    else stale = true;
  }

  onMounted(reload);
  onActivated(() => {
    const wasHidden = !shown;
    shown = true;
    if (wasHidden && (stale || options.everyShow)) void reload();
  });
  onDeactivated(() => {
    shown = false;
  });
  onUnmounted(onDataChange(options.areas ?? [], changed));
  watch([() => pos.isInitialized, () => options.dataVersion !== false && pos.dataVersion], changed);

  return { loading, error, reload };
}
