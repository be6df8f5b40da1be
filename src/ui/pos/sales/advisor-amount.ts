import { lineAmount, type SalePriceTerms } from '../../../core/domain/sales/cart-pricing';
import type { ProductReadModel } from '../../../core/types/products';

/** What so many of a product's presentation cost in this very sale. */
export type AmountOf = (product: ProductReadModel, presentationIndex: number, quantity?: number) => number;

/** The terms and the order's total are asked at every call: both change with the cart. */
export const buildAdvisorAmount =
  (terms: () => SalePriceTerms, orderTotal: () => number): AmountOf =>
  ({ productId, presentations }, presentationIndex, quantity = 1) => {
    const presentation = presentations[presentationIndex];
    if (!presentation || !(quantity > 0)) return 0;
    const { unitCode, conversionFactor, salePrice: unitPrice } = presentation;
    const line = { productId, unitCode, conversionFactor, unitPrice, quantity };
    return lineAmount(terms(), line, orderTotal());
  };
