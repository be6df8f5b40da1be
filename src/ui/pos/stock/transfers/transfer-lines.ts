import type { ProductReadModel } from '../../../../core/types/products';
import type { TransferLineInput } from '../../../../core/types/transfers';
import { type EnteredUnit, unitsOf } from '../../../composables/entered-units';
import { serialsIn } from '../../../composables/tracked-goods';

/** Goods on their way into a transfer. */
export interface TransferDraftLine extends EnteredUnit {
  productId: string;
  sku: string;
  name: string;
  baseUnitCode: string;
  /** As they are typed, of goods that have them: their number is the quantity. */
  serials?: string;
}

export const draftLine = (
  { productId, sku, name, baseUnitCode, trackingMode }: ProductReadModel,
  { quantity, unitCode, conversionFactor }: EnteredUnit,
): TransferDraftLine => ({
  ...{ productId, sku, name, baseUnitCode, quantity, unitCode, conversionFactor },
  ...(trackingMode === 'serial' && { serials: '' }),
});

/** What the line takes out of the stock. */
export const leavingUnits = (line: TransferDraftLine) =>
  line.serials === undefined ? unitsOf(line) : serialsIn(line.serials).length;

/** The first line that asks for more than there is. */
export const shortLine = (lines: readonly TransferDraftLine[], availableOf: (productId: string) => number) =>
  lines.find((line) => leavingUnits(line) > availableOf(line.productId));

export const sentLines = (lines: readonly TransferDraftLine[]): TransferLineInput[] =>
  lines
    .filter((line) => leavingUnits(line) > 0)
    .map((line) => ({
      productId: line.productId,
      quantity: leavingUnits(line),
      ...(line.serials !== undefined && { serialNumbers: serialsIn(line.serials) }),
    }));
