import type { ConsignmentAgreementReadModel, ConsignmentSettlementReadModel } from '../../../types/consignment';
import type { LandedCostReadModel } from '../../../types/landed-costs';
import type { SupplierCreditEntryReadModel, SupplierPaymentReadModel } from '../../../types/payables';
import type { PurchaseOrderReadModel } from '../../../types/purchase-orders';
import type { PurchaseReadModel } from '../../../types/purchases';
import type { ReorderDraftReadModel, ReorderRuleReadModel } from '../../../types/reorder';
import type { StoreRestockClaimReadModel, StoreRestockReferenceReadModel } from '../../../types/store-restock';
import type { SupplierInvoiceReadModel } from '../../../types/supplier-invoices';
import type { SupplierReturnView } from '../../../types/supplier-returns';
import type { SupplierReadModel } from '../../../types/suppliers';
import { documentTable, recordTable } from '../table';

export const suppliers = recordTable<SupplierReadModel>(
  'core_suppliers',
  {
    tenantId: 'text',
    supplierId: 'text',
    code: 'text',
    name: 'text',
    taxId: 'text',
    email: 'text',
    phone: 'text',
    active: 'flag',
    createdAt: 'text',
    updatedAt: 'text',
    procurementMode: 'text',
    contactName: 'text',
    leadTimeDays: 'number',
    orderFrequencyDays: 'number',
    fulfillmentMode: 'text',
    deliveryWeekday: 'number',
    minimumOrderAmount: 'number',
  },
  { indexes: ['(tenant_id, code)'] },
);

export const purchases = recordTable<PurchaseReadModel>(
  'core_purchases',
  {
    tenantId: 'text',
    purchaseId: 'text',
    purchaseOrderId: 'text',
    supplierId: 'text',
    supplierName: 'text',
    documentNumber: 'text',
    createdBy: 'text',
    terminalId: 'text',
    locationId: 'text',
    createdAt: 'text',
    receivedAt: 'text',
    incompleteReason: 'text',
    completedAt: 'text',
    status: 'text',
    items: 'json',
    totals: 'json',
    invoiceId: 'text',
    corrections: 'list',
    internalNumber: 'text',
    supplierDispatchGuide: { kind: 'json', jsonNull: true },
  },
  {
    indexes: [
      '(tenant_id, created_at)',
      '(tenant_id, supplier_id, created_at)',
      '(tenant_id, purchase_order_id) WHERE purchase_order_id IS NOT NULL',
      '(tenant_id, status)',
      'USING gin (items jsonb_path_ops)',
    ],
  },
);

export const purchaseOrders = recordTable<PurchaseOrderReadModel>(
  'core_purchase_orders',
  {
    tenantId: 'text',
    purchaseOrderId: 'text',
    internalNumber: 'text',
    supplierId: 'text',
    supplierName: 'text',
    documentNumber: 'text',
    locationId: 'text',
    expectedDate: 'day',
    createdBy: 'text',
    terminalId: 'text',
    createdAt: 'text',
    approvedAt: 'text',
    calledOff: 'mark',
    status: 'text',
    items: 'json',
    totals: 'json',
    closedShort: { kind: 'json', jsonNull: true },
  },
  { indexes: ['(tenant_id, created_at)', '(tenant_id, status)'] },
);

export const supplierInvoices = recordTable<SupplierInvoiceReadModel>(
  'core_supplier_invoices',
  {
    tenantId: 'text',
    invoiceId: 'text',
    supplierId: 'text',
    supplierName: 'text',
    serie: 'text',
    correlativo: 'text',
    issueDate: 'text',
    currency: 'text',
    status: 'text',
    purchaseOrderId: 'text',
    receiptIds: 'json',
    totals: 'json',
    createdAt: 'instant',
    createdBy: 'text',
    terminalId: 'text',
    matchReview: 'json',
    lines: 'list',
    paymentTerms: 'filled',
    dueDate: 'day',
    documentType: 'filled',
    internalNumber: 'filled',
  },
  { indexes: ['(tenant_id, created_at)', '(tenant_id, supplier_id, serie, correlativo)', 'USING gin (receipt_ids)'] },
);

export const supplierReturns = recordTable<SupplierReturnView>(
  'core_supplier_returns',
  {
    tenantId: 'text',
    supplierReturnId: 'text',
    documentNumber: 'text',
    supplierId: 'text',
    purchaseId: 'text',
    locationId: 'text',
    terminalId: 'text',
    items: 'json',
    claimedCost: 'number',
    status: 'text',
    resolution: 'json',
    note: 'text',
    createdAt: 'text',
    createdBy: 'text',
  },
  { kept: ['terminalId', 'createdAt', 'createdBy'], indexes: ['(tenant_id, created_at)'] },
);

export const supplierPayments = documentTable<SupplierPaymentReadModel>(
  'core_supplier_payments',
  { paymentId: 'text', tenantId: 'text', supplierId: 'text', createdAt: 'text' },
  { indexes: ['(tenant_id, supplier_id, created_at)', `(tenant_id, (model_json ->> 'sessionId'))`] },
);

export const supplierCreditEntries = documentTable<SupplierCreditEntryReadModel>(
  'core_supplier_credit_entries',
  { entryId: 'text', tenantId: 'text', supplierId: 'text', createdAt: 'text' },
  { indexes: ['(tenant_id, supplier_id, created_at)'] },
);

export const landedCosts = documentTable<LandedCostReadModel>(
  'core_landed_costs',
  { landedCostId: 'text', tenantId: 'text', updatedAt: 'text' },
  {
    indexes: ['(tenant_id, updated_at)'],
    further: [{ name: 'purchase_id', type: 'text', valueOf: ({ purchaseIds }) => purchaseIds[0] ?? '' }],
  },
);

export const consignmentAgreements = recordTable<ConsignmentAgreementReadModel>(
  'core_consignment_agreements',
  {
    tenantId: 'text',
    agreementId: 'text',
    supplierId: 'text',
    supplierName: 'text',
    reference: 'text',
    startsAt: 'text',
    endsAt: 'text',
    status: 'text',
    createdBy: 'text',
    createdAt: 'text',
    updatedAt: 'text',
  },
  { indexes: ['(tenant_id, created_at)'] },
);

export const consignmentSettlements = recordTable<ConsignmentSettlementReadModel>(
  'core_consignment_settlements',
  {
    tenantId: 'text',
    settlementId: 'text',
    agreementId: 'text',
    supplierId: 'text',
    supplierName: 'text',
    status: 'text',
    lines: 'json',
    total: 'number',
    createdBy: 'text',
    createdAt: 'text',
    updatedAt: 'text',
  },
  { indexes: ['(tenant_id, created_at)'] },
);

export const reorderRules = recordTable<ReorderRuleReadModel>(
  'core_reorder_rules',
  {
    tenantId: 'text',
    productId: 'text',
    locationId: 'text',
    minStock: 'number',
    reorderPoint: 'number',
    targetStock: 'number',
    preferredSupplierId: 'filled',
    createdAt: 'instant',
    updatedAt: 'instant',
  },
  { key: ['tenantId', 'productId', 'locationId'] },
);

export const reorderDrafts = documentTable<ReorderDraftReadModel>(
  'core_reorder_drafts',
  { draftId: 'text', tenantId: 'text', updatedAt: 'text' },
  { indexes: ['(tenant_id, updated_at)'] },
);

export const storeRestockReferences = recordTable<StoreRestockReferenceReadModel>(
  'core_store_restock_refs',
  {
    tenantId: 'text',
    referenceId: 'text',
    siteId: 'text',
    locationId: 'text',
    takenAt: 'instant',
    takenBy: 'text',
    source: 'text',
    levels: { kind: 'json', whenAbsent: {} },
    authorizedBy: 'filled',
  },
  { kept: ['siteId', 'locationId'], indexes: ['(tenant_id, site_id, taken_at)'] },
);

export const storeRestockClaims = recordTable<StoreRestockClaimReadModel>(
  'core_store_restock_claims',
  {
    tenantId: 'text',
    claimId: 'text',
    siteId: 'text',
    productId: 'text',
    quantity: 'number',
    claimedBy: 'text',
    claimedAt: 'instant',
    status: 'text',
    closedAt: 'instant',
    transferId: 'filled',
  },
  { kept: ['siteId', 'productId', 'claimedBy', 'claimedAt'], indexes: ['(tenant_id, site_id, claimed_at)'] },
);
