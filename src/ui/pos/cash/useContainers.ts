import { computed, proxyRefs, shallowRef } from 'vue';
import { tiposDeEnvase } from '../../../core/domain/cash/containers';
import { roundMoney } from '../../../core/domain/rounding';
import type { EnvasesEnLaCalleRow } from '../../../core/types/containers';
import { useTenantConfig } from '../../composables/useTenantConfig';
import { usePos } from '../../stores/pos-store';

const sumAbove0 = (amounts: number[]) => roundMoney(amounts.reduce((sum, amount) => sum + Math.max(0, amount), 0));

/** The shop's returnable containers, and those that customers still hold. */
export function useContainers() {
  const pos = usePos();
  const { config } = useTenantConfig();
  const out = shallowRef<EnvasesEnLaCalleRow[]>([]);

  return proxyRefs({
    types: computed(() => tiposDeEnvase(config.value).filter(({ active }) => active !== false)),
    out,
    totals: computed(() => ({
      count: sumAbove0(out.value.map(({ enLaCalle }) => enLaCalle)),
      deposits: sumAbove0(out.value.map(({ garantia }) => garantia)),
      excess: sumAbove0(out.value.map(({ enLaCalle }) => -enLaCalle)),
    })),
    async read() {
      out.value = await pos.getEnvasesEnLaCalle().catch(() => []);
    },
  });
}

export type Containers = ReturnType<typeof useContainers>;
