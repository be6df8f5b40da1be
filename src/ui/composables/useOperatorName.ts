import { onMounted, shallowRef } from 'vue';
import { etiquetaDeOperador } from '../../core/domain/settings/operators';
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

/** The workers' names by user id, and the name behind one id where this terminal knows it. */
export function useWorkerNames() {
  const pos = usePos();
  onMounted(readNames);
  const nameOf = (userId: string | null | undefined) =>
    (userId === pos.currentUserId && pos.currentUserName) || names.value.get(userId ?? '');
  return { names, nameOf };
}

/** Names the worker behind a user id, as far as this terminal knows. */
export function useOperatorName() {
  const { nameOf } = useWorkerNames();
  return (userId: string | null | undefined) => etiquetaDeOperador(userId, nameOf(userId)) ?? '—';
}
