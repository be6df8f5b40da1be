import { type CSSProperties, onBeforeUnmount, onDeactivated, ref, shallowRef } from 'vue';

const GAP = 6;

/** Under the trigger, or above it when the panel doesn't fit below and there is more room above. */
export function panelTop(trigger: { top: number; bottom: number }, windowHeight: number, expectedHeight: number) {
  const below = windowHeight - trigger.bottom;
  const opensAbove = below < expectedHeight + 2 * GAP && trigger.top > below;
  return opensAbove
    ? { top: 'auto', bottom: `${windowHeight - trigger.top + GAP}px` }
    : { top: `${trigger.bottom + GAP}px`, bottom: 'auto' };
}

/**
 * The panel that a button opens above the page. It is placed once, when it opens. In a tab that goes to the background
 * it closes, since what is drawn at the end of the page doesn't go with its tab.
 */
export function useFloatingPanel(close: () => void) {
  const isOpen = ref(false);
  const placement = shallowRef<CSSProperties>({});

  function open(trigger: DOMRect, expectedHeight: number, across: CSSProperties) {
    placement.value = { position: 'fixed', ...across, ...panelTop(trigger, window.innerHeight, expectedHeight) };
    isOpen.value = true;
  }

  onDeactivated(close);
  onBeforeUnmount(close);
  return { isOpen, placement, open };
}
