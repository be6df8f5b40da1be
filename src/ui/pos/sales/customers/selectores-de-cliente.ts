import { onBeforeUnmount, readonly, ref } from 'vue';

const abiertos = ref(0);

/** How many customer pickers the window shows: while there is one, F4 is its own key. */
export const selectoresDeClienteAbiertos = readonly(abiertos);

/** Counts the calling picker for as long as it lives. */
export function contarSelectorAbierto() {
  abiertos.value++;
  onBeforeUnmount(() => {
    abiertos.value--;
  });
}
