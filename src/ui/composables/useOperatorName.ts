import { onMounted, shallowRef } from 'vue';
import { etiquetaDeOperador } from '../../core/domain/operators';
import { usePos } from '../stores/pos-store';
import { sharedReading } from './shared-reading';

/** The last list of workers heard from the backend. Every screen shows it while a newer one is under way. */
const names = shallowRef<ReadonlyMap<string, string>>(new Map());

const readNames = sharedReading(async () => {
  try {
    const workers = await usePos().listCashiers();
    if (workers) names.value = new Map(workers.map(({ cashierId, name }) => [cashierId, name]));
  } catch {
    // Without the backend the names heard so far have to do.
  }
});

/** Names the worker behind a user id, as far as this terminal knows. */
export function useOperatorName() {
  const pos = usePos();
  onMounted(readNames);

  return function operatorLabel(userId: string | null | undefined) {
    const ownName = userId === pos.currentUserId ? pos.currentUserName : '';
    return etiquetaDeOperador(userId, ownName || names.value.get(userId ?? '')) ?? '—';
  };
}
