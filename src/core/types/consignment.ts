import type { CommandBase } from './actor';

/** Goods that a supplier leaves in the shop and is paid for when they are sold. */
export interface ConsignmentAgreementReadModel {
  tenantId: string;
  agreementId: string;
  supplierId?: string;
  supplierName: string;
  reference?: string;
  startsAt: string;
  endsAt?: string;
  status: 'active' | 'closed';
  createdBy: string;
  createdAt: string;
  updatedAt: string;
}

export interface ConsignmentSettlementLine {
  productId: string;
  quantity: number;
  unitCost: number;
  lineTotal: number;
}

/** What the shop owes for consigned goods that were sold. */
export interface ConsignmentSettlementReadModel {
  tenantId: string;
  settlementId: string;
  agreementId: string;
  supplierId?: string;
  supplierName: string;
  status: 'posted';
  lines: ConsignmentSettlementLine[];
  total: number;
  createdBy: string;
  createdAt: string;
  updatedAt: string;
}

export interface CreateConsignmentAgreement extends CommandBase {
  /** Absent for a supplier who isn't on record. */
  supplierId?: string;
  supplierName: string;
  reference?: string;
  startsAt: string;
  endsAt?: string;
}

export interface CloseConsignmentAgreement extends CommandBase {
  agreementId: string;
  endsAt: string;
}

/** Goods that come from the consignor, or go back. */
export interface MoveConsignmentStock extends CommandBase {
  agreementId: string;
  productId: string;
  locationId: string;
  /** In base units. */
  quantity: number;
  sourceLineId?: string;
  lotCode?: string;
  expiresAt?: string;
  serialNumbers?: string[];
  reason?: string;
}

export interface CreateConsignmentSettlement extends CommandBase {
  agreementId: string;
  lines: Omit<ConsignmentSettlementLine, 'lineTotal'>[];
}
