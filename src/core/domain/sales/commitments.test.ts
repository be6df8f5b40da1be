import { describe, expect, it } from 'vitest';
import type { SaleLine, SaleReadModel } from '../../types/sales';
import { availableQuantity, claimsBefore, computeCommitments, layawayDueDate, saleHoldsStock } from './commitments';

const NOW = '2026-05-31T12:00:00.000Z';

const line = (fields: Partial<SaleLine>) => ({ productId: 'p', quantity: 1, baseQuantity: 1, ...fields }) as SaleLine;
const sale = (saleId: string, fields: Partial<SaleReadModel>) =>
  ({ saleId, locationId: 'tienda', status: 'open', items: [line({})], payments: [], ...fields }) as SaleReadModel;
const advance = (at: string) => ({ advanceId: 'a', documentNumber: 'AD', amount: 1, by: 'u', at });
const laidAway = { advances: [advance('2026-01-01T00:00:00.000Z'), advance('2026-05-01T12:00:00.000Z')] };

describe('stock that sales hold', () => {
  it('is held by layaways up to the last instant of their term, and by deliveries without end', () => {
    expect(saleHoldsStock(sale('s', laidAway), NOW)).toBe(true);
    expect(saleHoldsStock(sale('s', laidAway), '2026-05-31T12:00:00.001Z')).toBe(false);
    expect(saleHoldsStock(sale('s', { ...laidAway, layawayDays: 0 }), '2030-01-01T00:00:00.000Z')).toBe(true);
    expect(saleHoldsStock(sale('s', { ...laidAway, layawayDays: 60 }), NOW, 1)).toBe(true);
    expect(saleHoldsStock(sale('s', { status: 'paid', deliveryStatus: 'partial' }), '2030-01-01')).toBe(true);
    for (const free of [{ status: 'paid' }, { status: 'voided', ...laidAway }, { advances: [] }] as const) {
      expect(saleHoldsStock(sale('s', free as Partial<SaleReadModel>), NOW)).toBe(false);
    }
    expect(layawayDueDate(sale('s', laidAway))).toBe(NOW);
    expect(layawayDueDate(sale('s', { ...laidAway, layawayDays: 0 }))).toBeNull();
    // A barcode was scanned into the field for the term.
    expect(layawayDueDate(sale('s', { ...laidAway, layawayDays: 7_750_182_000_123 }))).toBeNull();
  });

  it('counts in base units, as the stock does', () => {
    const boxes = line({ quantity: 5, conversionFactor: 12, baseQuantity: 60, deliveredQuantity: 24 });
    const mine = sale('mine', { ...laidAway, layawayDays: 1 });
    const held = computeCommitments(
      claimsBefore(
        mine,
        [
          sale('a', { status: 'paid', deliveryStatus: 'partial', items: [boxes, line({})] }),
          sale('b', { ...laidAway, items: [line({ quantity: 2, conversionFactor: 12, baseQuantity: undefined })] }),
          mine,
        ],
        NOW,
      ),
      NOW,
    );
    expect([...held]).toEqual([
      [
        'p|tienda',
        {
          productId: 'p',
          locationId: 'tienda',
          quantity: 61,
          sales: [
            { saleId: 'a', quantity: 37 },
            { saleId: 'b', quantity: 24 },
          ],
        },
      ],
    ]);
  });

  it('belongs first to the sale with the earliest advance or payment; at the same time, the lower id decides', () => {
    const payment = (at: string) => [{ methodCode: 'cash', amount: 1, at }];
    const owed = (at: string) => ({ status: 'paid', deliveryStatus: 'pending', payments: payment(at) }) as const;
    const holding = [
      sale('1 May', owed('2026-05-01')),
      sale('2 May', { ...owed('2026-05-20'), advances: [advance('2026-05-02')] }),
      // It was paid off after its term had ended, so its claim begins only with that payment.
      sale('9 May', { ...owed('2026-05-09'), advances: [advance('2026-01-01')] }),
      sale('9 May too', owed('2026-05-09')),
      sale('expired', { advances: [advance('2026-01-01')] }),
    ];
    const ahead = (one?: SaleReadModel) => one && claimsBefore(one, holding, NOW).map(({ saleId }) => saleId);
    const all = ['1 May', '2 May', '9 May', '9 May too'];
    expect(holding.map(ahead)).toEqual([[], all.slice(0, 1), all.slice(0, 2), all.slice(0, 3), all]);
    // While a layaway is being paid off, it keeps the goods that it held.
    expect(ahead(sale('now', { status: 'paid', advances: [advance('2026-05-03')], payments: payment(NOW) }))).toEqual(
      all.slice(0, 2),
    );
    expect(ahead(sale('new', { status: 'paid', payments: payment(NOW) }))).toEqual(all);
  });

  it('never leaves less than 0 for others', () => {
    expect([availableQuantity(5, 8), availableQuantity(5, -2), availableQuantity(5, 2)]).toEqual([0, 5, 3]);
  });
});
