import type { FreightAllocation } from './tenant-config';

/** One concept of what it cost to bring the goods: freight, customs, porters. */
export interface LandedCostLine {
  concept: string;
  supplierId?: string;
  supplierName?: string;
  amount: number;
  /** With a tax document its IGV can be recovered. */
  hasInvoice: boolean;
  taxRate: number;
  amountIncludesTax: boolean;
  allocation: FreightAllocation;
}

/** A product's share, per base unit received. */
export interface LandedCostAllocation {
  productId: string;
  quantity: number;
  allocatedCost: number;
  deltaUnitCost: number;
  allocatedCreditableTax: number;
}

export interface LandedCostReadModel {
  tenantId: string;
  landedCostId: string;
  internalNumber: string;
  purchaseIds: string[];
  purchaseLabel: string;
  locationId: string;
  lines: LandedCostLine[];
  allocations: LandedCostAllocation[];
  totalCapitalized: number;
  totalCreditableTax: number;
  status: 'draft' | 'applied';
  createdBy: string;
  terminalId: string;
  createdAt: string;
  updatedAt: string;
}
