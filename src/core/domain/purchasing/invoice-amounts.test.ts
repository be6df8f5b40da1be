import fc from 'fast-check';
import { describe, expect, it, test } from 'vitest';
import type { PurchaseDocumentType } from '../../types/purchases';
import type { TaxRegime } from '../../types/tenant-config';
import { roundMoney, roundQuantity, sumMoney } from '../rounding';
import { igvCreditActiveFor } from '../tax';
import {
  type ChargedLine,
  computeInvoiceAmounts,
  documentNumberIn,
  type InvoiceCharges,
  type InvoiceTerms,
  invoiceLineOf,
  suggestedDetraction,
  unitarioNetoDeLinea,
} from './invoice-amounts';
import { computeInventoryCost, computeInvoicePayment } from './purchase-tax';

/** Two boxes of 12 at 120.00 the box. */
const boxes: ChargedLine = { cantidadBase: 24, factor: 12, precioTipeado: 120, tasa: 0.18 };
const footer = (amount: number) => ({ scope: 'footer', allocation: 'value', amount }) as const;
const inLines = { scope: 'line', allocation: 'value', amount: 0 } as const;
const none = { discount: footer(0), freight: footer(0), perception: footer(0) };

test.each<[string, Partial<InvoiceTerms>, object]>([
  ['a factura', {}, { subtotal: 203.39, taxTotal: 36.61, total: 240 }],
  ['a factura with net prices', { pricesIncludeIgv: false }, { subtotal: 240, taxTotal: 43.2, total: 283.2 }],
  ['a boleta', { documentType: 'boleta' }, { subtotal: 240, taxTotal: 0, total: 240 }],
  [
    'a nota de venta, whatever the switch says',
    { documentType: 'nota_venta', pricesIncludeIgv: false },
    { subtotal: 240, taxTotal: 0, total: 240 },
  ],
  [
    'freight on a factura',
    { charges: { ...none, freight: footer(10) } },
    { total: 250, freight: { net: 8.47, tax: 1.53 }, taxTotal: 38.14 },
  ],
  [
    'freight for a business that gets no IGV back',
    { regime: 'rus', charges: { ...none, freight: footer(10) } },
    { total: 250, freight: { net: 10, tax: 0 } },
  ],
  [
    'freight on a boleta',
    { documentType: 'boleta', charges: { ...none, freight: footer(10) } },
    { total: 250, freight: { net: 10, tax: 0 } },
  ],
  [
    'a discount of the document, which doesn’t change the IGV',
    { charges: { ...none, discount: footer(10) }, discountIsPercent: true },
    { discount: 20.34, subtotal: 183.05, taxTotal: 36.61, total: 219.66 },
  ],
  [
    'a perception, which is no cost',
    { charges: { ...none, perception: footer(4.8) } },
    { perception: 4.8, total: 240, stored: { subtotal: 203.39, taxTotal: 36.61, perceptionAmount: 4.8 } },
  ],
])('%s', (_case, terms, amounts) => {
  const given = { documentType: 'factura' as const, pricesIncludeIgv: true, ...terms };
  expect(computeInvoiceAmounts([boxes], given)).toMatchObject(amounts);
});

it('gives the price of a base unit, whatever unit was priced', () => {
  expect(unitarioNetoDeLinea(boxes, true)).toBeCloseTo(8.4746, 4);
  expect(unitarioNetoDeLinea(boxes, false)).toBe(10);
});

describe('what the screen adds up', () => {
  /** Half a cent may be rounded up or down. */
  const isHalfCent = (amount: number) => Math.abs(((amount * 100) % 1) - 0.5) < 1e-4;
  const money = (max: number) => fc.integer({ min: 0, max: max * 100 }).map((cents) => cents / 100);
  const charge = (max: number) =>
    fc.record({
      scope: fc.constantFrom('footer' as const, 'line' as const),
      allocation: fc.constantFrom('value' as const, 'quantity' as const),
      amount: money(max),
    });
  const line = fc.record({
    cantidadBase: fc.oneof(
      fc.integer({ min: 1, max: 200 }),
      fc.integer({ min: 1, max: 9999 }).map((grams) => grams / 1000),
    ),
    factor: fc.constantFrom(1, 6, 12),
    precioTipeado: fc.integer({ min: 500, max: 50_000 }).map((cents) => cents / 100),
    tasa: fc.constantFrom(0, 0.18),
    freight: money(20),
    perception: money(5),
  });
  const terms = fc.record({
    documentType: fc.constantFrom<PurchaseDocumentType>('factura', 'boleta', 'nota_venta', 'sin_documento'),
    regime: fc.constantFrom<TaxRegime | undefined>(undefined, 'general', 'rer', 'rus'),
    pricesIncludeIgv: fc.boolean(),
    charges: fc.record({ discount: fc.constant(footer(0)), freight: charge(50), perception: charge(20) }),
  });

  it('is equal to the cost of the goods and to the debt, to the cent, for every kind of document', () => {
    fc.assert(
      fc.property(fc.array(line, { minLength: 1, maxLength: 6 }), terms, money(0.5), (typed, given, off) => {
        // With net prices, weighed goods come to fractions of a cent that the paper rounds away.
        const packs = typed.map((one) => ({ ...one, cantidadBase: Math.ceil(one.cantidadBase) * one.factor }));
        const lines = given.pricesIncludeIgv ? typed : packs;
        const charges: InvoiceCharges = { ...given.charges, discount: footer(off) };
        const amounts = computeInvoiceAmounts(lines, { ...given, charges });
        const sent = amounts.lines.map((priced, position) =>
          invoiceLineOf({ productId: String(position), sku: '', name: '' }, priced),
        );
        const totals = { ...amounts.stored, total: amounts.total };

        const costs = computeInventoryCost({ regime: given.regime, lines: sent, totals });
        // If a discount is higher than the cost of a product, the rest of it is lost: no cost goes below 0.
        fc.pre(costs.every(({ net, discount }) => net > discount));
        fc.pre(!costs.some(({ net, costTotal }) => isHalfCent(costTotal) || isHalfCent(net * 0.18)));
        const igvIsCost = !igvCreditActiveFor(given.regime);
        expect(sumMoney(costs.map(({ costTotal }) => roundMoney(roundQuantity(costTotal))))).toBeCloseTo(
          amounts.subtotal + amounts.freight.net + (igvIsCost ? amounts.taxTotal : 0),
          6,
        );
        expect(computeInvoicePayment(totals, sent).toSupplier).toBeCloseTo(amounts.total + amounts.perception, 6);
      }),
      { numRuns: 300 },
    );
  });

  it('keeps a discount by line within its line', () => {
    const charges = { ...none, discount: inLines };
    const amounts = computeInvoiceAmounts([{ ...boxes, discount: 999 }], {
      documentType: 'factura',
      pricesIncludeIgv: true,
      charges,
    });
    expect(amounts).toMatchObject({ subtotal: 0, taxTotal: 0, total: 0 });
  });
});

test.each([
  [700, [0.12, undefined], 84],
  [699.99, [0.12], 0],
  [1000, [0.04, 0.1], 100],
  [1000, [], 0],
])('the detracción of %d at %o is %d', (total, rates, amount) => {
  expect(suggestedDetraction(total, rates)).toBe(amount);
});

test.each([
  ['f001-1234', { serie: 'F001', correlativo: '1234' }],
  [' E001 – 0055 ', { serie: 'E001', correlativo: '0055' }],
  ['B001 55', { serie: 'B001', correlativo: '55' }],
  ['B001/55', { serie: 'B001', correlativo: '55' }],
  ['B00155', undefined],
  ['F001-12-3', undefined],
  ['', undefined],
])('"%s" is read as %o', (text, number) => {
  expect(documentNumberIn(text)).toEqual(number);
});
