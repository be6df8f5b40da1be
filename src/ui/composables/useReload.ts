import { onActivated, onDeactivated, onMounted, ref, watch } from 'vue';
import type { Area } from '../../core/types/areas';
import { formatError } from '../stores/format-error';
import { usePos } from '../stores/pos-store';
import { useToday } from './useToday';

interface ReloadOptions {
  /**
   * The records that the screen shows: a change of one of them, at whatever till, calls for a new reading. None for a
   * form, which is read once and then belongs to whoever types in it. Absent: every change of the core's `dataVersion`.
   */
  areas?: readonly Area[];
  /** Reads at every return to the front, whether or not something changed. */
  everyShow?: boolean;
  /** For a screen that must know while it is hidden, because it writes its tab's title. */
  whileHidden?: boolean;
}

/**
 * Keeps a screen's data fresh: `load` runs when the screen is first shown, after each change of its areas, and on a new day.
 * Commands announce nothing; the core tells what they touched.
 *
 * ```ts
 * const rows = shallowRef<SupplierReadModel[]>([]);
 * const { loading, error } = useReload(
 *   async () => {
 *     rows.value = await pos.listSuppliers();
 *   },
 *   { areas: ['supplier'] },
 * );
 * ```
 *
 * `load` replaces what stands beside the fields, never what somebody is typing. A tab in the background only notes
 * that it is stale and reads when it comes to the front, so that a change doesn't set sixteen screens reading at once.
 * One reading runs at a time; changes in the meantime bring one more after it, so the newest answer always arrives last.
 *
 * `reload` never fails: what went wrong stands in `error`, as the text to show.
 */
export function useReload(load: () => Promise<unknown>, options: ReloadOptions = {}) {
  const pos = usePos();
  /** From the start: until the first answer nobody knows whether there is anything. */
  const loading = ref(true);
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
  const { areas } = options;
  const version = () => (areas ? areas.map((area) => pos.areaVersions[area]).join() : pos.dataVersion);
  const today = useToday();
  // A form stays as it is; lists tell what is due, and what "Hoy" was yesterday.
  const day = () => (areas?.length === 0 ? '' : today.value);
  watch([() => pos.isInitialized, version, day], changed);

  return { loading, error, reload };
}
