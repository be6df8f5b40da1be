import { type CSSProperties, onBeforeUnmount, onDeactivated, ref, shallowRef } from 'vue';

const GAP = 6;

/**
 * Under the trigger, or above it when the panel doesn't fit below and there is more room above. What it needs beyond
 * that room, it scrolls: behind the window's edge nobody finds it.
 */
export function panelTop(trigger: { top: number; bottom: number }, windowHeight: number, expectedHeight: number) {
  const below = windowHeight - trigger.bottom;
  const opensAbove = below < expectedHeight + 2 * GAP && trigger.top > below;
  const room = { '--room': `${(opensAbove ? trigger.top : below) - 2 * GAP}px` };
  return opensAbove
    ? { ...room, top: 'auto', bottom: `${windowHeight - trigger.top + GAP}px` }
    : { ...room, top: `${trigger.bottom + GAP}px`, bottom: 'auto' };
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
