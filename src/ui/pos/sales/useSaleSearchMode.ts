import { computed } from 'vue';
import { useTenantConfig } from '../../composables/useTenantConfig';

/** `asesorado`: the shop sells by measure and material, so the advisor leads the search. */
export function useSaleSearchMode() {
  const { config } = useTenantConfig();
  return { asesorado: computed(() => config.value.saleSearchMode === 'asesorado') };
}
