import { describe, expect, it } from 'vitest';
import { computeInventoryCost, computeInvoicePayment } from './purchase-tax';

const line = { productId: 'a', quantity: 10, lineTotal: 100, taxRate: 0.18 };

describe('what purchased goods cost', () => {
  it('includes the IGV only for a business that does not get it back', () => {
    const totals = { additionalCost: 10, additionalCostTaxRate: 0.18 };
    expect(computeInventoryCost({ regime: 'rus', lines: [line], totals })).toMatchObject([
      { tax: 18, freight: 11.8, costTotal: 129.8, unitCost: 12.98 },
    ]);
    expect(computeInventoryCost({ lines: [line], totals })).toMatchObject([{ tax: 18, freight: 10, costTotal: 110 }]);
  });

  it('shares the document’s charges and discounts by units or by value', () => {
    const lines = [
      { productId: 'a', quantity: 1, lineTotal: 50 },
      { productId: 'b', quantity: 2, lineTotal: 20 },
      { productId: 'b', quantity: 1, lineTotal: 30, discount: 60 },
      { productId: 'none', quantity: 0, lineTotal: 0 },
    ];
    const totals = { discountAmount: 8, discountAllocation: 'quantity', additionalCost: 10 } as const;
    expect(computeInventoryCost({ lines, totals })).toMatchObject([
      { productId: 'a', discount: 2, freight: 5, costTotal: 53 },
      { productId: 'b', quantity: 3, net: 50, discount: 66, freight: 5, costTotal: 5 },
    ]);
  });

  it('books charges and discounts to the last cent', () => {
    const lines = ['a', 'b', 'c'].map((productId) => ({ productId, quantity: 1, lineTotal: 30 }));
    const costs = computeInventoryCost({ lines, totals: { additionalCost: 10, discountAmount: 0.5 } });
    expect(costs.map(({ freight, discount }) => [freight, discount])).toEqual([
      [3.34, 0.16],
      [3.33, 0.17],
      [3.33, 0.17],
    ]);
  });

  it('splits an invoice between supplier and detracción account', () => {
    expect(computeInvoicePayment({ total: 1000, detractionAmount: 100 }, [{ perception: 20 }, {}])).toEqual({
      invoiceTotal: 1000,
      perception: 20,
      detraction: 100,
      toSupplier: 920,
      toDetractionAccount: 100,
      totalOutlay: 1020,
    });
  });
});
