import { reactive } from 'vue';
import type { SupplierReadModel } from '../../core/types/suppliers';
import { useAction } from '../composables/useAction';
import { usePos } from '../stores/pos-store';

/** For a supplier without RUC; base 36 keeps it short. */
const codeOfNow = () => `PROV-${Date.now().toString(36).toUpperCase()}`;

/** A supplier registered in passing, with what a document needs of it; the rest waits for the supplier's own screen. */
export function useNewSupplier(done: (supplier: SupplierReadModel) => void) {
  const pos = usePos();
  const form = reactive({ name: '', taxId: '' });
  const { busy, error, run } = useAction();

  const register = () =>
    run(async () => {
      const name = form.name.trim();
      if (!name) return;
      const taxId = form.taxId.replace(/\s/g, '');
      done(await pos.createSupplier({ name, code: taxId || codeOfNow(), ...(taxId && { taxId }) }));
    });

  return { form, busy, error, register };
}
