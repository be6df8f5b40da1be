import { computed, reactive, ref } from 'vue';
import { canonicalJson } from '../../../../core/domain/canonical-json';
import { rolConHorario } from '../../../../core/domain/settings/schedules';
import type { CashierAdminRow } from '../../../../core/types/workers';
import { useAction } from '../../../composables/useAction';
import { useUnsavedCard } from '../../../composables/useSettingsCard';
import { usePos } from '../../../stores/pos-store';
import { type DiscountRule, limitMode, limitValue } from './discount-limit';
import { scheduleOf, weekOf } from './week';

/** The worker's record with what was just saved of it. */
export type WorkerChange = Partial<CashierAdminRow>;

const list = new Intl.ListFormat('es-PE');

/**
 * Where a worker may work, what they may do there, how much they may discount and when they come. The backend takes
 * each of these by itself: when one is refused, those before it are saved, and the form says so.
 */
export function useWorkerAccess(
  props: Readonly<{ worker: CashierAdminRow; rule?: DiscountRule }>,
  changed: (change: WorkerChange) => void,
) {
  const { worker, rule } = props;
  const pos = usePos();
  const isAdmin = computed(() => pos.currentRole === 'admin');
  /** Whoever leads others keeps no hours and asks nobody about a discount. The role can change while this is open. */
  const hasLimits = computed(() => rolConHorario(props.worker.role));

  const mode = limitMode(worker.maxDiscountPct);
  const form = reactive({
    locationIds: [...worker.locationIds],
    permissions: [...(worker.permissions ?? [])],
    limit: mode,
    percent: (mode === 'pct' ? worker.maxDiscountPct : rule?.priceOverrideMaxDiscountPct) ?? 10,
    week: weekOf(worker.horario),
  });
  const untouched = canonicalJson(form);
  useUnsavedCard(computed(() => canonicalJson(form) !== untouched));
  /** As the backend has them: what didn't change isn't sent. */
  const stored = { horario: worker.horario ?? {}, maxDiscountPct: worker.maxDiscountPct ?? null };

  const { busy, error, run } = useAction();
  const saved = ref('');

  /** Whether everything went through. */
  async function save() {
    const done: string[] = [];
    saved.value = '';
    const { cashierId } = worker;
    const note = (what: string, change: WorkerChange) => {
      done.push(what);
      changed(change);
    };
    const whole = await run(async () => {
      const horario = hasLimits.value && isAdmin.value ? scheduleOf(form.week) : stored.horario;
      if (canonicalJson(horario) !== canonicalJson(stored.horario)) {
        await pos.setCashierHorario(cashierId, horario);
        stored.horario = horario;
        note('el horario', { horario });
      }
      const locationIds = [...form.locationIds];
      await pos.setCashierLocations(cashierId, locationIds);
      note('los almacenes', { locationIds });
      const permissions = [...form.permissions];
      await pos.setCashierPermissions(cashierId, permissions);
      note('los permisos', { permissions });
      const maxDiscountPct = hasLimits.value ? limitValue(form.limit, form.percent) : null;
      // Only an administrator may change it.
      if (isAdmin.value && maxDiscountPct !== stored.maxDiscountPct) {
        await pos.setCashierPriceLimit(cashierId, maxDiscountPct);
        stored.maxDiscountPct = maxDiscountPct;
        note('el descuento', { maxDiscountPct });
      }
      return true;
    });
    if (!whole && done.length > 0) saved.value = `Ya se guardó: ${list.format(done)}.`;
    return whole === true;
  }

  return { form, isAdmin, hasLimits, busy, error, saved, save };
}
