import type { CorregirVentaCommand } from '../../types/sale-commands';
import type { PaymentPart, SaleLine, SaleReadModel } from '../../types/sales';
import type { PaymentMethod } from '../../types/tenant-config';
import { creditMethodCodes } from '../accounts/receivables';
import { creditOf } from '../documents/sale-returns';
import { roundMoney, roundQuantity, sumMoney } from '../rounding';
import { serialKey } from '../stock/serials';
import { type ChargedLine, cartTotal } from './cart-pricing';
import { paymentParts } from './sale-model';

/** A line of the corrected sale, with the quantity that the customer still has. */
export interface OriginalLine
  extends Pick<SaleLine, 'quantity' | 'unitCode' | 'unitPrice' | 'lineTotal' | 'serialNumbers'> {
  saleLineIndex: number;
  /** The quantity that was sold. */
  lineQuantity: number;
}

/** A line of the edited cart. `origen` is the index that it had as a line of the corrected sale. */
type EditedLine = ChargedLine & Pick<SaleLine, 'unitCode' | 'serialNumbers'> & { origen?: number };

interface PaidSale extends Pick<SaleReadModel, 'detraction' | 'creditInstallments'> {
  payments: readonly (PaymentPart & { splits?: PaymentPart[]; sessionId?: string })[];
}

/** Why a paid sale can't be corrected, and what to do instead; undefined if it can be corrected. */
export function correctionRefusal(
  { detraction, creditInstallments, payments }: PaidSale,
  methods: readonly PaymentMethod[],
  openSessionIds: ReadonlySet<string>,
) {
  if (detraction || creditInstallments?.length) {
    return 'Esta factura tiene detracción o cuotas: anúlala y hazla de nuevo.';
  }
  const creditCodes = creditMethodCodes(methods);
  if (payments.flatMap((payment) => paymentParts(payment)).some(({ methodCode }) => creditCodes.has(methodCode))) {
    return 'Una venta a crédito no se corrige así: su saldo se lleva aparte. Usa una devolución.';
  }
  if (payments.some(({ sessionId }) => sessionId && !openSessionIds.has(sessionId))) {
    return 'La caja de esa venta ya se cerró: corrígela con una devolución.';
  }
}

/** Prices that differ by less than this are the same. */
const SAME_PRICE = 0.00005;

/**
 * The customer's credit for goods that are taken off a sale, to the cent the same as that of their return. `returned`
 * says how much of each line had come back before.
 */
export function creditoDeLoQuitado(
  { items }: Pick<SaleReadModel, 'items'>,
  quitar: CorregirVentaCommand['quitar'],
  returned: ReadonlyMap<number, number> = new Map(),
) {
  const before = new Map(returned);
  return sumMoney(
    quitar.map(({ saleLineIndex, quantity }) => {
      const line = items[saleLineIndex];
      const gone = before.get(saleLineIndex) ?? 0;
      before.set(saleLineIndex, roundQuantity(gone + quantity));
      return line ? creditOf(line, quantity, gone) : 0;
    }),
  );
}

/**
 * What the edited cart takes off a paid sale and what it adds. If the price or the unit of a line changed, the line is
 * taken off and sold again.
 */
export function diferenciaDeCorreccion<Line extends EditedLine>(
  originales: readonly OriginalLine[],
  cart: readonly Line[],
  pricesIncludeIgv: boolean,
) {
  const quitar: CorregirVentaCommand['quitar'] = [];
  const agregar: Omit<Line, 'origen'>[] = [];
  /** The place of each added line in the cart. */
  const lugares: number[] = [];
  let quitado = 0;
  const sellAnew = (place: number, { origen, ...line }: Line) => {
    if (!(line.quantity > 0)) return;
    agregar.push(line);
    lugares.push(place);
  };

  for (const original of originales) {
    const { saleLineIndex, unitCode, unitPrice, quantity, lineQuantity, lineTotal } = original;
    const own = cart.filter(({ origen }) => origen === saleLineIndex);
    const isSame = (line: Line) => line.unitCode === unitCode && Math.abs(line.unitPrice - unitPrice) < SAME_PRICE;
    const same = own.filter(isSame);
    const kept = roundQuantity(same.reduce((sum, line) => sum + (line.quantity || 0), 0));
    const [first] = same;
    if (kept < quantity) {
      const removed = roundQuantity(quantity - kept);
      const before = roundQuantity(lineQuantity - quantity);
      // The units that the customer gives back, if the cart names those that they keep.
      const gone = without(original.serialNumbers, serialsOf(same));
      quitar.push({ saleLineIndex, quantity: removed, ...(gone.length === removed && { serialNumbers: gone }) });
      quitado = roundMoney(quitado + creditOf({ quantity: lineQuantity, lineTotal }, removed, before));
    } else if (first && kept > quantity) {
      const serialNumbers = without(serialsOf(same), original.serialNumbers);
      sellAnew(cart.indexOf(first), {
        ...first,
        quantity: roundQuantity(kept - quantity),
        promotionLineAmount: undefined,
        ...(first.serialNumbers && { serialNumbers }),
      });
    }
    for (const line of own) if (!isSame(line)) sellAnew(cart.indexOf(line), line);
  }
  for (const [place, line] of cart.entries()) if (line.origen === undefined) sellAnew(place, line);

  return { quitar, agregar, lugares, quitado, agregado: cartTotal(agregar, pricesIncludeIgv) };
}

const serialsOf = (lines: readonly EditedLine[]) => lines.flatMap(({ serialNumbers = [] }) => serialNumbers);

function without(serials: readonly string[] = [], others: readonly string[] = []) {
  const left = new Set(others.map(serialKey));
  return serials.filter((serial) => !left.has(serialKey(serial)));
}
