import { describe, expect, it } from 'vitest';
import type { SaleLine, SaleReadModel } from '../../types/sales';
import { availableQuantity, computeCommitments, layawayDueDate, saleHoldsStock } from './commitments';

const NOW = '2026-05-31T12:00:00.000Z';

const line = (fields: Partial<SaleLine>) => ({ productId: 'p', quantity: 1, baseQuantity: 1, ...fields }) as SaleLine;
const sale = (saleId: string, fields: Partial<SaleReadModel>) =>
  ({ saleId, locationId: 'tienda', status: 'open', items: [line({})], ...fields }) as SaleReadModel;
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
  });

  it('counts in base units, as the stock does', () => {
    const boxes = line({ quantity: 5, conversionFactor: 12, baseQuantity: 60, deliveredQuantity: 24 });
    const held = computeCommitments(
      [
        sale('a', { status: 'paid', deliveryStatus: 'partial', items: [boxes, line({})] }),
        sale('b', { ...laidAway, items: [line({ quantity: 2, conversionFactor: 12, baseQuantity: undefined })] }),
        sale('mine', laidAway),
      ],
      NOW,
      { excludeSaleId: 'mine' },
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

  it('never leaves less than nothing', () => {
    expect([availableQuantity(5, 8), availableQuantity(5, -2), availableQuantity(5, 2)]).toEqual([0, 5, 3]);
  });
});
