import { watch } from 'vue';

/**
 * For what somebody asks of a list that isn't there yet: it happens as soon as it is. A scan in the first moment after
 * the start counts like any other.
 */
export function afterLoading(isLoading: () => boolean | undefined) {
  let wanted: (() => void) | undefined;
  watch(
    isLoading,
    (loading) => {
      if (loading) return;
      wanted?.();
      wanted = undefined;
    },
    { flush: 'post' },
  );
  return (act: () => void) => {
    if (isLoading()) wanted = act;
    else act();
  };
}
