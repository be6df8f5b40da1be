import { reactive, ref } from 'vue';
import type { SupplierReadModel } from '../../core/types/suppliers';
import { formatError } from '../stores/format-error';
import { usePos } from '../stores/pos-store';

/** For a supplier without RUC; base 36 keeps it short. */
const codeOfNow = () => `PROV-${Date.now().toString(36).toUpperCase()}`;

/** A supplier registered in passing, with what a document needs of it; the rest waits for the supplier's own screen. */
export function useNewSupplier(done: (supplier: SupplierReadModel) => void) {
  const pos = usePos();
  const form = reactive({ name: '', taxId: '' });
  const busy = ref(false);
  const error = ref('');

  async function register() {
    const name = form.name.trim();
    if (!name || busy.value) return;
    busy.value = true;
    error.value = '';
    const taxId = form.taxId.replace(/\s/g, '');
    try {
      done(await pos.createSupplier({ name, code: taxId || codeOfNow(), ...(taxId && { taxId }) }));
    } catch (failure) {
      error.value = formatError(failure);
    }
    busy.value = false;
  }

  return { form, busy, error, register };
}
