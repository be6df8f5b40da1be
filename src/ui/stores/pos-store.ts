import type { useCoreStore } from './core-store';

type PosStore = ReturnType<typeof useCoreStore>;

let accessor: (() => PosStore) | undefined;

/** Names the store that every screen reaches through `usePos`; the entry does so before anything mounts. */
export function registerPosStore(useStore: () => PosStore) {
  accessor = useStore;
}

export function usePos(): PosStore {
  if (!accessor) throw new Error('Todavía no hay un almacén de datos registrado.');
  return accessor();
}
