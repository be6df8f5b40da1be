import type { StockMovementReadModel } from '../../../core/types/stock';

type Moved = Pick<StockMovementReadModel, 'type' | 'quantity'>;
type Traced = Pick<StockMovementReadModel, 'serialNumbers' | 'lotCode'>;

const MARKS: Readonly<Record<string, string>> = { in: '+', out: '−' };

/** "+8", "−3"; "±" where goods neither came nor left. */
export const markedQuantity = ({ type, quantity }: Moved) => `${MARKS[type] ?? '±'}${quantity}`;

/** Which units it were, as far as they are told apart. */
export const rowTracking = ({ serialNumbers, lotCode }: Traced) => {
  if (serialNumbers?.length) return `Series: ${serialNumbers.join(', ')}`;
  return lotCode ? `Lote ${lotCode}` : '';
};
