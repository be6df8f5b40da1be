import { onMounted, onUnmounted } from 'vue';
import { bridge } from '../stores/bridge';
import { forget, recall, remember } from './terminal-memory';

/*
 * Half-typed forms, kept on this terminal.
 */

const claveDe = (key: string) => `mostral:borrador:${key}`;

/** The caller knows the form that it saved under the key, and checks what matters: the draft may be from an older version. */
export function leerBorrador<Draft>(key: string): Draft | null {
  try {
    return JSON.parse(recall(claveDe(key)) ?? 'null') as Draft | null;
  } catch {
    return null;
  }
}

export const guardarBorrador = (key: string, value: unknown) => remember(claveDe(key), JSON.stringify(value));

export const borrarBorrador = (key: string) => forget(claveDe(key));

/** Asks before a plain browser page with unsaved changes is left. In the terminal's window the tabs ask instead. */
export function useAvisoAlSalir(hayCambios: () => boolean) {
  if (bridge().coreApi) return;
  const preguntar = (event: BeforeUnloadEvent) => {
    if (hayCambios()) event.preventDefault();
  };
  onMounted(() => window.addEventListener('beforeunload', preguntar));
  onUnmounted(() => window.removeEventListener('beforeunload', preguntar));
}
