import type { SupplierInvoiceLine, SupplierInvoiceTotals } from '../../types/supplier-invoices';
import type { FreightAllocation, TaxRegime } from '../../types/tenant-config';
import { roundMoney } from '../rounding';
import { igvCreditActiveFor } from '../tax';

/** Whether the business gets the IGV of its purchases back; otherwise it is part of what the goods cost. */
export const hasIgvCredit = igvCreditActiveFor;

export interface PurchaseCostInput {
  regime?: TaxRegime;
  /** Amounts before tax, quantities in base units. */
  lines: readonly (Pick<SupplierInvoiceLine, 'productId' | 'quantity' | 'lineTotal' | 'discount' | 'freight'> & {
    taxRate?: number;
  })[];
  /** Charges and discounts of the whole document. */
  totals: Pick<
    SupplierInvoiceTotals,
    'additionalCost' | 'additionalCostTaxRate' | 'additionalCostAllocation' | 'discountAmount' | 'discountAllocation'
  >;
}

/** What one product of a supplier's document costs the stock. */
export interface InventoryCostLine {
  productId: string;
  quantity: number;
  net: number;
  discount: number;
  tax: number;
  freight: number;
  costTotal: number;
  unitCost: number;
}

const sumOf = <Item>(items: readonly Item[], amountOf: (item: Item) => number | undefined) =>
  items.reduce((sum, item) => sum + (amountOf(item) ?? 0), 0);

export function computeInventoryCost({ regime, lines, totals }: PurchaseCostInput): InventoryCostLine[] {
  const igvIsCost = !hasIgvCredit(regime);
  const { additionalCost = 0, additionalCostTaxRate = 0, discountAmount = 0 } = totals;
  const charges = igvIsCost ? roundMoney(additionalCost * (1 + additionalCostTaxRate)) : additionalCost;

  const products = [...new Set(lines.map((line) => line.productId))].map((productId) => {
    const own = lines.filter((line) => line.productId === productId);
    return {
      productId,
      quantity: sumOf(own, (line) => line.quantity),
      net: sumOf(own, (line) => line.lineTotal),
      discount: sumOf(own, (line) => line.discount),
      freight: sumOf(own, (line) => line.freight),
      tax: sumOf(own, (line) => (line.lineTotal - (line.discount ?? 0)) * (line.taxRate ?? 0)),
    };
  });
  const whole = { quantity: sumOf(products, (one) => one.quantity), net: sumOf(products, (one) => one.net) };
  /** Each product's part of an amount. Cents left over by rounding go to the product with the largest part. */
  const sharesOf = (amount: number, allocation: FreightAllocation | undefined) => {
    const measure = allocation === 'quantity' ? 'quantity' : 'net';
    if (!(amount > 0) || whole[measure] === 0) return products.map(() => 0);
    const shares = products.map((product) => roundMoney((amount * product[measure]) / whole[measure]));
    const leftOver = roundMoney(amount - sumOf(shares, (share) => share));
    const largest = shares.indexOf(Math.max(...shares));
    return shares.map((share, position) => (position === largest ? roundMoney(share + leftOver) : share));
  };
  const freightShares = sharesOf(charges, totals.additionalCostAllocation);
  const discountShares = sharesOf(discountAmount, totals.discountAllocation);

  return products
    .map((product, position) => ({
      ...product,
      freight: roundMoney(product.freight + (freightShares[position] ?? 0)),
      discount: roundMoney(product.discount + (discountShares[position] ?? 0)),
    }))
    .filter((product) => product.quantity > 0)
    .map((product) => {
      const { freight, discount } = product;
      const tax = roundMoney(product.tax);
      const costTotal = Math.max(0, product.net - discount) + (igvIsCost ? tax : 0) + freight;
      const { productId, quantity } = product;
      return {
        productId,
        quantity,
        net: roundMoney(product.net),
        discount,
        tax,
        freight,
        costTotal,
        unitCost: costTotal / quantity,
      };
    });
}

/** How the money for an invoice is divided. */
export interface InvoicePaymentSplit {
  invoiceTotal: number;
  /** Collected by the supplier on top of the invoice. */
  perception: number;
  /** Goes to the supplier's account at the Banco de la Nación. */
  detraction: number;
  toSupplier: number;
  toDetractionAccount: number;
  totalOutlay: number;
}

export function computeInvoicePayment(
  totals: { total: number; perceptionAmount?: number; detractionAmount?: number },
  lines: readonly { perception?: number }[] = [],
): InvoicePaymentSplit {
  const { total, perceptionAmount = 0, detractionAmount: detraction = 0 } = totals;
  const perception = roundMoney(perceptionAmount + sumOf(lines, (line) => line.perception));
  return {
    invoiceTotal: total,
    perception,
    detraction,
    toSupplier: roundMoney(total + perception - detraction),
    toDetractionAccount: roundMoney(detraction),
    totalOutlay: roundMoney(total + perception),
  };
}
