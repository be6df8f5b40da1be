import type { SaleLineInput } from '../../types/sales';

/** Unit prices of a quotation, by product and unit. */
export type QuotedPrices = ReadonlyMap<string, number>;

type QuotedLine = Pick<SaleLineInput, 'productId' | 'unitCode'>;

const keyOf = ({ productId, unitCode }: QuotedLine) => `${productId}|${unitCode}`;

/** What was quoted on two lines may be charged at the lower of their prices. */
export function quotedPricesOf(lines: readonly (QuotedLine & Pick<SaleLineInput, 'unitPrice'>)[]): QuotedPrices {
  const prices = new Map<string, number>();
  for (const line of lines) {
    const key = keyOf(line);
    prices.set(key, Math.min(line.unitPrice, prices.get(key) ?? line.unitPrice));
  }
  return prices;
}

/** The lines with the price that the quotation promised for each. */
export const withQuotedPrices = <Line extends QuotedLine>(lines: readonly Line[], quoted?: QuotedPrices) =>
  lines.map((line) => ({ ...line, quotedPrice: quoted?.get(keyOf(line)) }));
