import { normalizeAttributeCode } from '../../domain/catalogue/attributes';
import { normalizeCode } from '../../domain/stock/location-model';
import type { AdjustmentReadModel } from '../../types/adjustments';
import type { AttributeDefinitionReadModel } from '../../types/attributes';
import type { CashMovement, CashSessionReadModel } from '../../types/cash';
import type { CategoryReadModel } from '../../types/categories';
import type { ConsignmentAgreementReadModel, ConsignmentSettlementReadModel } from '../../types/consignment';
import type { CustomerPayment, CustomerReadModel, StoreCreditMovement } from '../../types/customers';
import type { InterSiteSettlement } from '../../types/inter-site';
import type { InventoryTakeReadModel } from '../../types/inventory-takes';
import type { LandedCostReadModel } from '../../types/landed-costs';
import type { LocationReadModel } from '../../types/locations';
import type { NotificationRecord } from '../../types/notifications';
import type { SupplierCreditEntryReadModel, SupplierPaymentReadModel } from '../../types/payables';
import type { PriceListReadModel } from '../../types/price-lists';
import type { ProductReadModel } from '../../types/products';
import type { PromotionReadModel } from '../../types/promotions';
import type { PurchaseOrderReadModel } from '../../types/purchase-orders';
import type { PurchaseReadModel } from '../../types/purchases';
import type { QuotationReadModel } from '../../types/quotations';
import type { ReorderDraftReadModel, ReorderRuleReadModel } from '../../types/reorder';
import type { SaleReturnReadModel } from '../../types/returns';
import type { RevaluationRun, RevaluationSaleDiff } from '../../types/revaluation';
import type { CartRemoval, SaleReadModel } from '../../types/sales';
import type { SiteReadModel } from '../../types/sites';
import type { CostVarianceReadModel, InventoryLayerReadModel, StockMovementReadModel } from '../../types/stock';
import type { StoreRestockClaimReadModel, StoreRestockReferenceReadModel } from '../../types/store-restock';
import type { SupplierInvoiceReadModel } from '../../types/supplier-invoices';
import type { SupplierReturnView } from '../../types/supplier-returns';
import type { SupplierReadModel } from '../../types/suppliers';
import type { TransferReadModel } from '../../types/transfers';
import { type CopiedColumn, recordTable } from './table';

const active: CopiedColumn<{ active: boolean }> = {
  name: 'active',
  definition: 'INTEGER NOT NULL',
  valueOf: (record) => (record.active ? 1 : 0),
};

const code: CopiedColumn<{ code: string }> = {
  name: 'code',
  definition: 'TEXT NOT NULL',
  valueOf: (record) => normalizeCode(record.code),
};

/** The shop's own goods have no agreement. They get an empty text, so that the column can be part of a key. */
const agreement: CopiedColumn<{ consignmentAgreementId?: string }> = {
  name: 'consignment_agreement_id',
  definition: "TEXT NOT NULL DEFAULT ''",
  valueOf: (record) => record.consignmentAgreementId ?? '',
};

/* Sales, cash and customers */

export const sales = recordTable<SaleReadModel>('core_sales', {
  copies: ['saleId', 'tenantId', 'terminalId', 'createdAt', 'status'],
  indexes: {
    idx_core_sales_tenant_created: '(tenant_id, created_at)',
    idx_core_sales_tenant_terminal: '(tenant_id, terminal_id, created_at)',
  },
});

export const saleReturns = recordTable<SaleReturnReadModel>('core_sale_returns', {
  copies: ['returnId', 'tenantId', 'originalSaleId', 'createdAt'],
  indexes: {
    idx_core_sale_returns_tenant_created: '(tenant_id, created_at)',
    idx_core_sale_returns_original_sale: '(tenant_id, original_sale_id)',
  },
});

export const quotations = recordTable<QuotationReadModel>('core_quotations', {
  copies: [
    'quotationId',
    'tenantId',
    { name: 'public_token', definition: 'TEXT NOT NULL UNIQUE', valueOf: (quotation) => quotation.publicToken },
    'createdAt',
  ],
  indexes: { idx_core_quotations_tenant: '(tenant_id, created_at DESC)' },
});

export const customers = recordTable<CustomerReadModel>('core_customers', {
  copies: ['customerId', 'tenantId', code, 'name', active],
  indexes: { idx_core_customers_tenant_code: '(tenant_id, code)' },
});

export const cashSessions = recordTable<CashSessionReadModel>('core_cash_sessions', {
  copies: ['sessionId', 'tenantId', 'terminalId', 'status', 'openedAt'],
  indexes: { idx_core_cash_sessions_tenant_terminal_status: '(tenant_id, terminal_id, status, opened_at DESC)' },
});

export const cashMovements = recordTable<CashMovement>('core_cash_movements', {
  copies: ['movementId', 'tenantId', 'sessionId', 'createdAt'],
  indexes: { idx_core_cash_movements_session: '(tenant_id, session_id, created_at)' },
});

export const customerPayments = recordTable<CustomerPayment>('core_customer_payments', {
  copies: ['paymentId', 'tenantId', 'customerId', 'createdAt'],
  indexes: { idx_core_customer_payments_customer: '(tenant_id, customer_id, created_at)' },
});

export const storeCreditMovements = recordTable<StoreCreditMovement>('core_store_credit_movements', {
  copies: ['movementId', 'tenantId', 'customerId', 'createdAt'],
  indexes: { idx_core_store_credit_customer: '(tenant_id, customer_id, created_at)' },
});

/** The exact time lets the owner look up the moment on the shop's cameras. */
export const cartRemovals = recordTable<CartRemoval>('core_cart_removals', {
  copies: ['removalId', 'tenantId', 'at'],
  overwritten: ['model_json', 'at'],
  indexes: { idx_core_cart_removals_tenant_at: '(tenant_id, at)' },
});

/* Catalogue and prices */

export const products = recordTable<ProductReadModel>('core_products', {
  copies: [
    'productId',
    'tenantId',
    { name: 'sku', definition: 'TEXT NOT NULL', valueOf: (product) => normalizeCode(product.sku) },
    { name: 'gtin', definition: 'TEXT', valueOf: (product) => product.gtin?.trim() || null },
    'name',
    active,
  ],
  indexes: {
    idx_core_products_tenant_sku: '(tenant_id, sku)',
    idx_core_products_tenant_gtin: '(tenant_id, gtin) WHERE gtin IS NOT NULL',
  },
});

export const categories = recordTable<CategoryReadModel>('core_categories', {
  copies: ['categoryId', 'tenantId', code, 'name', active],
  indexes: { idx_core_categories_tenant_code: '(tenant_id, code)' },
});

export const attributeDefinitions = recordTable<AttributeDefinitionReadModel>('core_attribute_defs', {
  copies: [
    'attributeId',
    'tenantId',
    { ...code, valueOf: (definition: { code: string }) => normalizeAttributeCode(definition.code) },
    active,
  ],
  indexes: { idx_core_attribute_defs_tenant_code: '(tenant_id, code)' },
});

export const priceLists = recordTable<PriceListReadModel>('core_price_lists', {
  copies: ['priceListId', 'tenantId', code, 'name', active],
  indexes: { idx_core_price_lists_tenant_code: '(tenant_id, code)' },
});

export const promotions = recordTable<PromotionReadModel>('core_promotions', {
  copies: ['promotionId', 'tenantId', 'startsAt', 'endsAt', active],
  indexes: { idx_core_promotions_tenant_window: '(tenant_id, starts_at, ends_at)' },
});

/* Stock */

export const stockMovements = recordTable<StockMovementReadModel>('core_stock_movements', {
  copies: ['movementId', 'tenantId', 'createdAt'],
  indexes: { idx_core_stock_movements_tenant_created: '(tenant_id, created_at)' },
});

export const inventoryLayers = recordTable<InventoryLayerReadModel>('core_inventory_layers', {
  copies: [
    'layerId',
    'tenantId',
    'productId',
    'locationId',
    'ownership',
    agreement,
    'status',
    'effectiveAt',
    'createdAt',
  ],
  indexes: {
    idx_core_inventory_layers_tenant_product_location: '(tenant_id, product_id, location_id, effective_at, created_at)',
  },
});

export const costVariances = recordTable<CostVarianceReadModel>('core_cost_variances', {
  copies: ['varianceId', 'tenantId', 'createdAt'],
  indexes: { idx_core_cost_variances_tenant_created: '(tenant_id, created_at)' },
});

export const adjustments = recordTable<AdjustmentReadModel>('core_adjustments', {
  copies: ['adjustmentId', 'tenantId', 'status', 'createdAt'],
  indexes: {
    idx_core_adjustments_tenant_created: '(tenant_id, created_at)',
    idx_core_adjustments_tenant_status: '(tenant_id, status)',
  },
});

export const inventoryTakes = recordTable<InventoryTakeReadModel>('core_inventory_takes', {
  copies: ['takeId', 'tenantId', 'status', 'createdAt'],
  indexes: { idx_core_inventory_takes_tenant: '(tenant_id, created_at)' },
});

export const transfers = recordTable<TransferReadModel>('core_transfers', {
  copies: ['transferId', 'tenantId', 'status', 'createdAt'],
  indexes: {
    idx_core_transfers_tenant_created: '(tenant_id, created_at)',
    idx_core_transfers_tenant_status: '(tenant_id, status)',
  },
});

export const interSiteSettlements = recordTable<InterSiteSettlement>('core_inter_site_settlements', {
  copies: ['settlementId', 'tenantId'],
  overwritten: ['model_json'],
  indexes: { idx_core_inter_site_settlements_tenant: '(tenant_id)' },
});

export const revaluationRuns = recordTable<RevaluationRun>('core_revaluation_runs', {
  copies: ['runId', 'tenantId', 'finishedAt'],
  indexes: { idx_core_revaluation_runs_tenant_finished: '(tenant_id, finished_at DESC)' },
});

export const revaluationSaleDiffs = recordTable<RevaluationSaleDiff>('core_revaluation_sale_diffs', {
  copies: ['diffId', 'tenantId', 'runId', 'recordedAt'],
  indexes: { idx_core_revaluation_sale_diffs_tenant_run: '(tenant_id, run_id, recorded_at DESC)' },
});

/* Purchasing and replenishment */

export const suppliers = recordTable<SupplierReadModel>('core_suppliers', {
  copies: ['supplierId', 'tenantId', code, 'name', active],
  indexes: { idx_core_suppliers_tenant_code: '(tenant_id, code)' },
});

export const purchases = recordTable<PurchaseReadModel>('core_purchases', {
  copies: ['purchaseId', 'tenantId', 'createdAt'],
  indexes: { idx_core_purchases_tenant_created: '(tenant_id, created_at)' },
});

export const purchaseOrders = recordTable<PurchaseOrderReadModel>('core_purchase_orders', {
  copies: ['purchaseOrderId', 'tenantId', 'createdAt'],
  indexes: { idx_core_purchase_orders_tenant_created: '(tenant_id, created_at)' },
});

export const supplierInvoices = recordTable<SupplierInvoiceReadModel>('core_supplier_invoices', {
  copies: ['invoiceId', 'tenantId', 'supplierId', 'serie', 'correlativo', 'status', 'createdAt'],
  indexes: {
    idx_core_supplier_invoices_tenant_created: '(tenant_id, created_at)',
    // A cancelled invoice frees its number, so that a mistyped one can be entered again.
    uq_core_supplier_invoices_identity:
      "(tenant_id, supplier_id, serie, correlativo) WHERE status <> 'cancelled' AND serie <> '' AND correlativo <> ''",
  },
});

export const supplierReturns = recordTable<SupplierReturnView>('core_supplier_returns', {
  copies: ['supplierReturnId', 'tenantId', 'supplierId', 'status', 'createdAt'],
  indexes: { idx_core_supplier_returns_tenant: '(tenant_id, created_at)' },
});

export const supplierPayments = recordTable<SupplierPaymentReadModel>('core_supplier_payments', {
  copies: ['paymentId', 'tenantId', 'supplierId', 'createdAt'],
  indexes: { idx_core_supplier_payments_supplier: '(tenant_id, supplier_id, created_at)' },
});

export const supplierCreditEntries = recordTable<SupplierCreditEntryReadModel>('core_supplier_credit_entries', {
  copies: ['entryId', 'tenantId', 'supplierId', 'createdAt'],
  indexes: { idx_core_supplier_credit_entries_supplier: '(tenant_id, supplier_id, created_at)' },
});

export const landedCosts = recordTable<LandedCostReadModel>('core_landed_costs', {
  copies: [
    'landedCostId',
    'tenantId',
    { name: 'purchase_id', definition: 'TEXT NOT NULL', valueOf: (landedCost) => landedCost.purchaseIds[0] ?? '' },
  ],
  indexes: {
    idx_core_landed_costs_tenant: '(tenant_id)',
    idx_core_landed_costs_purchase: '(tenant_id, purchase_id)',
  },
});

export const consignmentAgreements = recordTable<ConsignmentAgreementReadModel>('core_consignment_agreements', {
  copies: ['agreementId', 'tenantId', 'createdAt'],
  indexes: { idx_core_consignment_agreements_tenant_created: '(tenant_id, created_at)' },
});

export const consignmentSettlements = recordTable<ConsignmentSettlementReadModel>('core_consignment_settlements', {
  copies: ['settlementId', 'tenantId', 'createdAt'],
  indexes: { idx_core_consignment_settlements_tenant_created: '(tenant_id, created_at)' },
});

export const reorderRules = recordTable<ReorderRuleReadModel>('core_reorder_rules', {
  copies: ['tenantId', 'productId', 'locationId'],
  key: ['tenant_id', 'product_id', 'location_id'],
  indexes: { idx_core_reorder_rules_tenant: '(tenant_id)' },
});

export const reorderDrafts = recordTable<ReorderDraftReadModel>('core_reorder_drafts', {
  copies: ['draftId', 'tenantId'],
  indexes: { idx_core_reorder_drafts_tenant: '(tenant_id)' },
});

export const storeRestockReferences = recordTable<StoreRestockReferenceReadModel>('core_store_restock_refs', {
  copies: ['referenceId', 'tenantId', 'siteId', 'takenAt'],
  overwritten: ['taken_at', 'model_json'],
  indexes: { idx_core_store_restock_refs_site: '(tenant_id, site_id, taken_at)' },
});

export const storeRestockClaims = recordTable<StoreRestockClaimReadModel>('core_store_restock_claims', {
  copies: ['claimId', 'tenantId', 'siteId', 'status'],
  overwritten: ['status', 'model_json'],
  indexes: { idx_core_store_restock_claims_site: '(tenant_id, site_id, status)' },
});

/* Places and notifications */

export const sites = recordTable<SiteReadModel>('core_sites', {
  copies: ['siteId', 'tenantId', code, 'name', active],
  indexes: { idx_core_sites_tenant_code: '(tenant_id, code)' },
});

export const locations = recordTable<LocationReadModel>('core_locations', {
  copies: ['locationId', 'tenantId', code, 'name', active],
  indexes: { idx_core_locations_tenant_code: '(tenant_id, code)' },
});

export const notifications = recordTable<NotificationRecord>('core_notifications', {
  copies: ['notificationId', 'tenantId', 'timestamp'],
  key: ['tenant_id', 'notification_id'],
  indexes: { idx_core_notifications_tenant_ts: '(tenant_id, timestamp DESC)' },
});
