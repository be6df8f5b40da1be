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
