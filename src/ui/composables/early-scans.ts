import { type Ref, watch } from 'vue';

/**
 * For a field into which people scan before its list has arrived: in the first moments after the start a scan counts like
 * any other. Answers what Enter does. It takes what stands in the field; while the list loads, the field is free for the
 * next code, and all are taken in their order once the list is there.
 */
export function takeOnceLoaded(isLoading: () => boolean | undefined, text: Ref<string>, take: () => void) {
  const early: string[] = [];
  watch(
    isLoading,
    (loading) => {
      if (loading) return;
      for (const scanned of early.splice(0)) {
        text.value = scanned;
        take();
      }
    },
    { flush: 'post' },
  );
  return () => {
    if (!isLoading()) return take();
    early.push(text.value);
    text.value = '';
  };
}
