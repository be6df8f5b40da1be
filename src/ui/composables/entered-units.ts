import { unitLabel } from '../../core/domain/catalogue/unit-catalog';
import { roundQuantity } from '../../core/domain/rounding';

/** How many of what, as somebody counted them: in pieces, boxes, sacks. */
export interface EnteredUnit {
  quantity: number;
  unitCode: string;
  /** Base units per unit. */
  conversionFactor: number;
}

/** The same, counted as the stock is. */
export const unitsOf = ({ quantity, conversionFactor }: Pick<EnteredUnit, 'quantity' | 'conversionFactor'>) =>
  roundQuantity(quantity * conversionFactor);

/** "Caja · ×12 → 120 Unidad"; a unit that is the stock's own needs no sum. */
export function unitWithContent(line: EnteredUnit & { baseUnitCode: string }) {
  const { unitCode, baseUnitCode, conversionFactor } = line;
  const unit = unitLabel(unitCode);
  return conversionFactor === 1 ? unit : `${unit} · ×${conversionFactor} → ${unitsOf(line)} ${unitLabel(baseUnitCode)}`;
}
