import { nextTick, type Ref } from 'vue';

/** Once goods come in, their lines are what matters: the fields above the entry are filled in, and scroll away. */
export const useLinesInView = (entryRow: Readonly<Ref<HTMLElement | null>>) => async () => {
  await nextTick();
  entryRow.value?.scrollIntoView({ block: 'start' });
};
