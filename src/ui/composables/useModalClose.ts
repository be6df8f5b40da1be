import { getCurrentInstance, nextTick, onBeforeUnmount, onMounted, ref, watch } from 'vue';

interface OpenDialog {
  close: () => void;
  inFront: () => boolean;
}

/** Whatever Escape can close, the topmost last. */
const openDialogs: OpenDialog[] = [];

/** Listens before everybody else, so that one Escape closes one dialog and does nothing more. */
function closeTopmost(event: KeyboardEvent) {
  if (event.key !== 'Escape') return;
  const topmost = openDialogs.findLast((dialog) => dialog.inFront());
  if (!topmost) return;
  event.preventDefault();
  event.stopPropagation();
  topmost.close();
}

/** Of a dialog that is closing: a menu whose entry opens the next one hands it on. */
let lastPlace: HTMLElement | null = null;

/**
 * Gives Escape to this dialog until the returned function is called, or another dialog opens above it. Whoever works by
 * keyboard goes on afterwards at the place from which the dialog called them.
 */
export function pushModalClose(close: () => void, inFront = () => true) {
  const dialog: OpenDialog = { close, inFront };
  if (openDialogs.length === 0) window.addEventListener('keydown', closeTopmost, true);
  openDialogs.push(dialog);
  const place = document.querySelector<HTMLElement>(':focus-visible') ?? lastPlace;
  return () => {
    const position = openDialogs.indexOf(dialog);
    if (position >= 0) openDialogs.splice(position, 1);
    if (openDialogs.length === 0) window.removeEventListener('keydown', closeTopmost, true);
    lastPlace = place;
    void nextTick().then(() => {
      lastPlace = null;
      if (document.activeElement === document.body) place?.focus();
    });
  };
}

/** Escape closes the calling component while it is mounted, or only while `isOpen` says so. */
export function useModalClose(close: () => void, isOpen: () => boolean = () => true) {
  const component = getCurrentInstance();
  // A tab in the background is out of the page: its dialog must not take the Escape meant for what the user sees.
  const inFront = () => component?.vnode.el?.isConnected !== false;
  const mounted = ref(false);
  let leave: (() => void) | undefined;

  onMounted(() => {
    mounted.value = true;
  });
  onBeforeUnmount(() => {
    mounted.value = false;
  });
  watch(
    () => mounted.value && isOpen(),
    (open) => {
      leave?.();
      leave = open ? pushModalClose(close, inFront) : undefined;
    },
    // At once: of two dialogs opened in one go, the later one is the upper one.
    { flush: 'sync' },
  );
}
