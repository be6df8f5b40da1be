import { onMounted, shallowRef } from 'vue';
import { etiquetaDeOperador } from '../../core/domain/operators';
import { usePos } from '../stores/pos-store';

/** The last list of workers heard from the backend. Every screen shows it while a newer one is under way. */
const names = shallowRef<ReadonlyMap<string, string>>(new Map());
let reading = false;

async function readNames() {
  if (reading) return;
  reading = true;
  try {
    const workers = await usePos().listCashiers();
    if (workers) names.value = new Map(workers.map(({ cashierId, name }) => [cashierId, name]));
  } catch {
    // Without the backend the names heard so far have to do.
  } finally {
    reading = false;
  }
}

/** Names the worker behind a user id, as far as this terminal knows. */
export function useOperatorName() {
  const pos = usePos();
  onMounted(readNames);

  return function operatorLabel(userId: string | null | undefined) {
    if (!userId) return '—';
    const name = userId === pos.currentUserId ? pos.currentUserName : '';
    return etiquetaDeOperador(userId, name || names.value.get(userId)) ?? '—';
  };
}
