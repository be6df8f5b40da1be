import { onMounted, onUnmounted } from 'vue';
import { bridge } from '../stores/bridge';

/*
 * Half-typed forms, kept on this terminal. A full or missing storage only means that there is no draft.
 */

const claveDe = (key: string) => `mostral:borrador:${key}`;

/** The caller knows the form that it saved under the key, and checks what matters: the draft may be from an older version. */
export function leerBorrador<Draft>(key: string): Draft | null {
  try {
    const stored = localStorage.getItem(claveDe(key));
    return stored ? (JSON.parse(stored) as Draft) : null;
  } catch {
    return null;
  }
}

export function guardarBorrador(key: string, value: unknown) {
  try {
    localStorage.setItem(claveDe(key), JSON.stringify(value));
  } catch {
    // No draft, then.
  }
}

export function borrarBorrador(key: string) {
  try {
    localStorage.removeItem(claveDe(key));
  } catch {
    // Nothing was kept.
  }
}

/** Asks before a plain browser page with unsaved changes is left. In the terminal's window the tabs ask instead. */
export function useAvisoAlSalir(hayCambios: () => boolean) {
  if (bridge().coreApi) return;
  const preguntar = (event: BeforeUnloadEvent) => {
    if (hayCambios()) event.preventDefault();
  };
  onMounted(() => window.addEventListener('beforeunload', preguntar));
  onUnmounted(() => window.removeEventListener('beforeunload', preguntar));
}
