import { proxyRefs, ref } from 'vue';
import { formatError } from '../../../stores/format-error';
import { usePos } from '../../../stores/pos-store';

/** The term of a layaway, changed in its own row; one row at a time. */
export function useLayawayTerm() {
  const pos = usePos();
  const saleId = ref('');
  /** As typed; nothing typed is no term. */
  const days = ref<number | ''>('');
  const saving = ref(false);
  const error = ref('');

  function edit(id: string, current: number) {
    saleId.value = id;
    days.value = current;
  }
  const leave = () => {
    saleId.value = '';
  };

  async function save() {
    const layawayDays = days.value;
    if (layawayDays === '' || !(layawayDays >= 0)) {
      error.value = 'Escribe un número de días de cero o más.';
      return;
    }
    saving.value = true;
    error.value = '';
    try {
      await pos.extendLayaway({ saleId: saleId.value, layawayDays: Math.trunc(layawayDays) });
      leave();
    } catch (failure) {
      error.value = formatError(failure);
    }
    saving.value = false;
  }

  return proxyRefs({ saleId, days, saving, error, edit, leave, save });
}
