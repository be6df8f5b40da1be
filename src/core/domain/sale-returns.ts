import type { MethodAmount } from '../types/cash';
import type { SaleReturnReadModel } from '../types/returns';

/** How a return's credit was handed out; older records name a single refund. */
export function refundsOf({ refunds, refund }: Pick<SaleReturnReadModel, 'refunds' | 'refund'>): MethodAmount[] {
  if (refunds?.length) return refunds;
  return refund ? [refund] : [];
}
