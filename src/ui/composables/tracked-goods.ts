import type { ProductReadModel, TrackingMode } from '../../core/types/products';
import type { ReceivedGoods } from '../../core/types/purchases';
import { tellOfScan } from '../keys/scans';

/** How the goods of a line are told apart on the shelf, as it is typed. */
export interface TrackedGoodsFields {
  tracking: TrackingMode;
  perishable: boolean;
  lotCode: string;
  /** "YYYY-MM-DD" */
  expiresAt: string;
  /** Between commas or blanks. */
  serials: string;
}

export const trackedGoodsOf = ({
  trackingMode = 'none',
  esPerecedero,
}: Pick<ProductReadModel, 'trackingMode' | 'esPerecedero'>): TrackedGoodsFields => ({
  tracking: trackingMode,
  perishable: esPerecedero,
  lotCode: '',
  expiresAt: '',
  serials: '',
});

export const isTracked = ({ tracking, perishable }: TrackedGoodsFields) => perishable || tracking !== 'none';

/** Serials as people write and scanners type them, one after the other. */
export const serialsIn = (text: string) => text.split(/[\s,;]+/).filter(Boolean);

/** The serials once Enter has ended the latest. The same unit scanned again is still one, and whoever scans hears so. */
export function serialsOnEnter(text: string) {
  const told = serialsIn(text);
  const repeated = told.find((serial, position) => told.indexOf(serial) < position);
  if (repeated) tellOfScan(`La serie ${repeated} ya está anotada.`);
  return [...new Set(told)];
}

/** The serials that lines bring in, as they are typed. */
export const enteredSerials = <Line extends TrackedGoodsFields & { productId: string; name: string }>(
  lines: readonly Line[],
) =>
  lines.map(({ productId, name, tracking, serials }) => ({
    productId,
    name,
    serials: tracking === 'serial' ? serialsIn(serials) : [],
  }));

/** What a line still lacks before `units` of the stock can be entered. */
export function missingOf(
  { tracking, perishable, lotCode, expiresAt, serials }: TrackedGoodsFields,
  units: number,
): 'serials' | 'lot' | 'expiry' | undefined {
  if (tracking === 'serial') return serialsIn(serials).length === units ? undefined : 'serials';
  if (tracking === 'lot' && !lotCode.trim()) return 'lot';
  return (tracking === 'lot' || perishable) && !expiresAt ? 'expiry' : undefined;
}

/** The same, as receptions and purchases are sent. */
export const tracesOf = ({ tracking, lotCode, expiresAt, serials }: TrackedGoodsFields): ReceivedGoods =>
  tracking === 'serial'
    ? { serialNumbers: serialsIn(serials) }
    : { lotCode: lotCode.trim() || undefined, expiresAt: expiresAt || undefined };
