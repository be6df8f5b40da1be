import type { DemandPlanning, TenantConfig } from '../../types/tenant-config';
import { DEFAULT_TIME_ZONE } from '../calendar';
import { ESCALONES_MARKDOWN } from '../catalogue/markdown';
import { DEFAULT_PRODUCT_NAME_TEMPLATE } from '../catalogue/product-names';
import { DEFAULT_PAYMENT_METHODS } from '../sales/payment-methods';

export const DEFAULT_DEMAND_PLANNING: Readonly<DemandPlanning> = {
  windowDays: 30,
  leadTimeDays: 7,
  safetyDays: 3,
  coverDays: 14,
};

export function buildDefaultTenantConfig(tenantId: string): TenantConfig {
  return {
    tenantId,
    measurementMode: 'base_with_presentations',
    procurementMode: 'purchase_order_optional',
    inventoryPolicy: 'no_negative_stock',
    stockRotationPolicy: 'FIFO',
    costMethod: 'AVG',
    paymentPolicy: 'full_only',
    categoryCodeGeneration: 'auto',
    saleNegativePolicy: 'block',
    transferMode: 'one_step',
    transferReceiptMode: 'quick',
    requireShiftLogin: false,
    practiceEnabled: true,
    blindCashClose: true,
    invoiceMatchTolerancePct: 2,
    invoiceMatchToleranceAmount: 5,
    invoiceMatchThreeWay: false,
    purchasePricesIncludeIgv: true,
    salePricesIncludeIgv: true,
    returnWindowDays: 30,
    returnApprovalThreshold: 0,
    layawayDays: 30,
    priceOverridePolicy: 'free',
    priceOverrideMaxDiscountPct: 0,
    priceListOverride: 'supervisor',
    timeZone: DEFAULT_TIME_ZONE,
    blockSaleBelowCost: true,
    creditTermDays: 0,
    taxRegime: 'general',
    freightAllocationDefault: 'value',
    demandPlanning: { ...DEFAULT_DEMAND_PLANNING },
    markdownLadder: ESCALONES_MARKDOWN.map(({ desdeDias, pct }) => ({ desdeDias, pct })),
    receiptApprovalMode: 'off',
    purchaseOrderApproval: 'off',
    purchaseOrderApprovalThreshold: 0,
    productNameTemplate: [...DEFAULT_PRODUCT_NAME_TEMPLATE],
    paymentMethods: DEFAULT_PAYMENT_METHODS.map((method) => ({ ...method })),
  };
}

/**
 * The version of a changed configuration. It is higher than the stored one, even on a terminal whose clock is behind.
 */
export function despuesDe(deviceTs: string, storedVersion: string | null | undefined) {
  if (!storedVersion || deviceTs > storedVersion) return deviceTs;
  return new Date(Date.parse(storedVersion) + 1).toISOString();
}
