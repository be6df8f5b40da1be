import { onActivated, onDeactivated, ref } from 'vue';

/**
 * False while the tab of the calling component is in the background. What a component draws at the end of the page
 * doesn't leave with its tab: `<Teleport to="body" :disabled="!inFront">` takes it along.
 */
export function useInFront() {
  const inFront = ref(true);
  onActivated(() => {
    inFront.value = true;
  });
  onDeactivated(() => {
    inFront.value = false;
  });
  return inFront;
}
