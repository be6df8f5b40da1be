import type { Area } from '../../../core/types/areas';

/** What changes a profit: sales and returns, costs that become known later, and what products are called. */
export const PROFIT_AREAS: readonly Area[] = [
  ...(['sale', 'sale_return'] as const),
  ...(['inventory', 'purchase', 'supplier_invoice', 'landed_cost', 'revaluation'] as const),
  ...(['product', 'category', 'location'] as const),
];
