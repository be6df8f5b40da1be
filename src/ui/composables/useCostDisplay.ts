import { computed } from 'vue';
import { displayCostGross, igvCreditActiveFor, storedCostFromGross } from '../../core/domain/tax';
import { useTenantConfig } from './useTenantConfig';

/**
 * Costs are stored net where the IGV of a purchase comes back as credit, but people know and type what they paid.
 * The typed cost is not rounded here: product costs keep four decimals.
 */
export function useCostDisplay() {
  const { config } = useTenantConfig();
  const igvCredit = computed(() => igvCreditActiveFor(config.value.taxRegime));
  return {
    igvCredit,
    grossOf: (cost: number, taxRate: number) => displayCostGross(cost, taxRate, igvCredit.value),
    storedFromTyped: (typed: number, taxRate: number) => storedCostFromGross(typed, taxRate, igvCredit.value),
  };
}
