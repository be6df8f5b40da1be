import { collectedOf, creditOf, RETURN_REASONS } from '../../../../core/domain/documents/sale-returns';
import { roundQuantity, sumMoney } from '../../../../core/domain/rounding';
import type { SaleReceipt, SaleReceiptLine } from '../../../../core/types/receipts';
import type { LineaDevolvibleView, ReturnLineInput, ReturnReasonCode } from '../../../../core/types/returns';

/** Units of one line that come back for one reason and go to one place. */
export interface Porcion {
  readonly key: number;
  /** As typed. Devices count by their serial numbers instead. */
  quantity: number | string;
  reasonCode: ReturnReasonCode;
  /** Chosen by hand; absent, the goods go where the reason proposes. */
  restock?: boolean;
  /** Its place among the line's lots. */
  lot?: number;
  serials: string[];
}

/** A line of the sale of which something can still come back. */
export interface LineaDevolvible {
  saleLineIndex: number;
  sold: SaleReceiptLine;
  /** Still in the warehouse: it can't come back from there. */
  owed: number;
  /** What the customer has. */
  max: number;
  /** Only what was sold, or collected, in parts of a unit, as cheese by weight, comes back in parts of a unit. */
  inParts: boolean;
  lotes: LineaDevolvibleView['lotes'];
  /** Of devices, the ones that are still with the customer. */
  series: string[];
  porciones: Porcion[];
}

let lastKey = 0;
export const nuevaPorcion = (): Porcion => ({
  key: ++lastKey,
  quantity: '',
  reasonCode: 'changed_mind',
  serials: [],
});

export function returnableLines(
  sale: Pick<SaleReceipt, 'lines' | 'deliveryStatus'>,
  tracked: readonly LineaDevolvibleView[],
): LineaDevolvible[] {
  return sale.lines.flatMap((sold, saleLineIndex) => {
    const collected = collectedOf(sale, sold, sold.quantity);
    const max = roundQuantity(collected - (sold.returnedQuantity ?? 0));
    if (max <= 0) return [];
    const {
      lotes = [],
      series = [],
      inParts = ![sold.quantity, max].every(Number.isInteger),
    } = tracked.find((row) => row.saleLineIndex === saleLineIndex) ?? {};
    const porcion = nuevaPorcion();
    // Where nothing else was sold there is nothing to choose between.
    if (series.length === 1 && sale.lines.length === 1 && sold.quantity === 1) porcion.serials = [...series];
    const owed = roundQuantity(sold.quantity - collected);
    return [{ saleLineIndex, sold, owed, max, inParts, lotes, series, porciones: [porcion] }];
  });
}

export function quantityOf(line: LineaDevolvible, { quantity, serials }: Porcion) {
  if (line.series.length > 0) return serials.length;
  const typed = Math.max(0, Number(quantity) || 0);
  return line.inParts ? roundQuantity(typed) : Math.trunc(typed);
}

const sumQuantity = (line: LineaDevolvible, porciones: readonly Porcion[]) =>
  roundQuantity(porciones.reduce((sum, porcion) => sum + quantityOf(line, porcion), 0));

/** What the line's other portions leave for this one. */
export function roomFor(line: LineaDevolvible, porcion: Porcion) {
  const others = line.porciones.filter(({ key }) => key !== porcion.key);
  return Math.max(0, roundQuantity(line.max - sumQuantity(line, others)));
}

export const goesToDamaged = ({ restock, reasonCode }: Porcion) =>
  restock === undefined ? RETURN_REASONS[reasonCode].damaged : !restock;

/** Serial numbers that no portion has yet. */
export const freeSerials = ({ series, porciones }: LineaDevolvible) =>
  series.filter((serial) => !porciones.some(({ serials }) => serials.includes(serial)));

/** A device comes back once: marked here, it leaves the line's other portions. */
export function markSerial(line: LineaDevolvible, porcion: Porcion, serial: string, marked: boolean) {
  for (const other of line.porciones) other.serials = other.serials.filter((held) => held !== serial);
  if (marked) porcion.serials.push(serial);
}

/** What a portion is worth after all that came back before it: the portions above it too. */
export function creditOfPortion(line: LineaDevolvible, porcion: Porcion) {
  const above = line.porciones.slice(
    0,
    line.porciones.findIndex(({ key }) => key === porcion.key),
  );
  const before = roundQuantity((line.sold.returnedQuantity ?? 0) + sumQuantity(line, above));
  return creditOf(line.sold, quantityOf(line, porcion), before);
}

/** A portion that holds something, with what it is worth. */
export interface Devuelto {
  line: LineaDevolvible;
  porcion: Porcion;
  quantity: number;
  credit: number;
}

export const returnedPartOf = (lines: readonly LineaDevolvible[]): Devuelto[] =>
  lines.flatMap((line) =>
    line.porciones.flatMap((porcion) => {
      const quantity = quantityOf(line, porcion);
      return quantity > 0 ? [{ line, porcion, quantity, credit: creditOfPortion(line, porcion) }] : [];
    }),
  );

export const creditTotalOf = (devuelto: readonly Devuelto[]) => sumMoney(devuelto.map(({ credit }) => credit));

/** Why the portions can't be sent as they are. */
export function refusalOf(devuelto: readonly Devuelto[]) {
  if (devuelto.length === 0) return 'Indica al menos una cantidad a devolver.';
  const line = devuelto.map((part) => part.line).find((one) => sumQuantity(one, one.porciones) > one.max);
  if (!line) return undefined;
  return `"${line.sold.name}": sumando las porciones se devuelven ${sumQuantity(line, line.porciones)} y solo quedan ${line.max}.`;
}

export function returnLineOf({ line, porcion, quantity }: Devuelto): ReturnLineInput {
  const lotCode = porcion.lot === undefined ? undefined : line.lotes[porcion.lot]?.lotCode;
  return {
    saleLineIndex: line.saleLineIndex,
    quantity,
    restock: !goesToDamaged(porcion),
    reasonCode: porcion.reasonCode,
    ...(lotCode && { lotCode }),
    ...(porcion.serials.length > 0 && { serialNumbers: [...porcion.serials] }),
  };
}
