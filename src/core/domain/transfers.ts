import type { LocationReadModel } from '../types/locations';
import type { TransferLine, TransferSlice } from '../types/transfers';
import { roundQuantity } from './rounding';

type GuideAddress = Pick<LocationReadModel, 'establishmentCode' | 'address'>;

const comparable = (address: string) => address.trim().toLowerCase();

/** Goods that leave one establishment for another need a guía de remisión; what isn't known counts as another. */
export function deriveRequiresDispatchGuide(source: GuideAddress, destination: GuideAddress) {
  if (source.establishmentCode && destination.establishmentCode) {
    return source.establishmentCode !== destination.establishmentCode;
  }
  if (!source.address || !destination.address) return true;
  return comparable(source.address) !== comparable(destination.address);
}

export const quantityOf = (slices: readonly Pick<TransferSlice, 'quantity'>[]) =>
  roundQuantity(slices.reduce((sum, { quantity }) => sum + quantity, 0));

/** What of a line is still on the road. */
export const inTransit = ({ tramos }: Pick<TransferLine, 'tramos'>) => quantityOf(tramos);

/** Goods parted in two: what is taken and what stays. */
export interface Parted<Slice> {
  taken: Slice[];
  left: Slice[];
}

/** Takes a quantity from the slices in their order. The caller has seen that they hold as much. */
export function partQuantity<Slice extends TransferSlice>(slices: readonly Slice[], quantity: number): Parted<Slice> {
  const parted: Parted<Slice> = { taken: [], left: [] };
  let wanted = quantity;
  for (const slice of slices) {
    const take = Math.min(slice.quantity, wanted);
    const rest = roundQuantity(slice.quantity - take);
    wanted = roundQuantity(wanted - take);
    if (take > 0) parted.taken.push({ ...slice, quantity: take });
    if (rest > 0) parted.left.push({ ...slice, quantity: rest });
  }
  return parted;
}

/** Takes the units with these serials. */
export function partSerials<Slice extends TransferSlice>(
  slices: readonly Slice[],
  serials: readonly string[],
): Parted<Slice> {
  const withSerials = (belongs: (serial: string) => boolean) =>
    slices.flatMap((slice) => {
      const serialNumbers = (slice.serialNumbers ?? []).filter(belongs);
      return serialNumbers.length > 0 ? [{ ...slice, quantity: serialNumbers.length, serialNumbers }] : [];
    });
  return {
    taken: withSerials((serial) => serials.includes(serial)),
    left: withSerials((serial) => !serials.includes(serial)),
  };
}
