import { computed } from 'vue';
import { displayCostGross, igvCreditActiveFor, paidFromStored, storedCostFromGross } from '../../core/domain/tax';
import { useTenantConfig } from './useTenantConfig';

/** Costs are stored net where the IGV of a purchase comes back as credit, but people know and type what they paid. */
export function useCostDisplay() {
  const { config } = useTenantConfig();
  const igvCredit = computed(() => igvCreditActiveFor(config.value.taxRegime));
  return {
    igvCredit,
    /** To read: money, to the cent. */
    grossOf: (cost: number, taxRate: number) => displayCostGross(cost, taxRate, igvCredit.value),
    /** To fill a field. */
    typedFromStored: (cost: number, taxRate: number) => paidFromStored(cost, taxRate, igvCredit.value),
    /** Not rounded, for the same reason. */
    storedFromTyped: (typed: number, taxRate: number) => storedCostFromGross(typed, taxRate, igvCredit.value),
  };
}
