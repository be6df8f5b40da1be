import { newestFirst, oldestFirst } from '../../domain/text';
import type { ConsignmentAgreementReadModel, ConsignmentSettlementReadModel } from '../../types/consignment';
import type { LandedCostReadModel } from '../../types/landed-costs';
import type { SupplierCreditEntryReadModel, SupplierPaymentReadModel } from '../../types/payables';
import type { PurchaseOrderReadModel } from '../../types/purchase-orders';
import type { PurchaseReadModel } from '../../types/purchases';
import type { FocusedReads, PurchasingRecords } from '../../types/read-model-store';
import type { ReorderDraftReadModel, ReorderRuleReadModel } from '../../types/reorder';
import type { StoreRestockClaimReadModel, StoreRestockReferenceReadModel } from '../../types/store-restock';
import type { SupplierInvoiceReadModel } from '../../types/supplier-invoices';
import type { SupplierReturnView } from '../../types/supplier-returns';
import type { SupplierReadModel } from '../../types/suppliers';
import { codedShelf, shelf } from './shelf';

export function purchasingRecords(): PurchasingRecords & Pick<FocusedReads, 'saveIncomingSupplierInvoice'> {
  const suppliers = codedShelf<SupplierReadModel>(
    (supplier) => supplier.supplierId,
    (supplier) => supplier.code,
  );
  const purchases = shelf<PurchaseReadModel>((purchase) => purchase.purchaseId);
  const orders = shelf<PurchaseOrderReadModel>((order) => order.purchaseOrderId);
  const invoices = shelf<SupplierInvoiceReadModel>((invoice) => invoice.invoiceId);
  const returns = shelf<SupplierReturnView>((supplierReturn) => supplierReturn.supplierReturnId);
  const payments = shelf<SupplierPaymentReadModel>((payment) => payment.paymentId);
  const credits = shelf<SupplierCreditEntryReadModel>((entry) => entry.entryId);
  const landedCosts = shelf<LandedCostReadModel>((landedCost) => landedCost.landedCostId);
  const agreements = shelf<ConsignmentAgreementReadModel>((agreement) => agreement.agreementId);
  const settlements = shelf<ConsignmentSettlementReadModel>((settlement) => settlement.settlementId);
  const rules = shelf<ReorderRuleReadModel>((rule) => ruleKey(rule.tenantId, rule.productId, rule.locationId));
  const drafts = shelf<ReorderDraftReadModel>((draft) => draft.draftId);
  const references = shelf<StoreRestockReferenceReadModel>((reference) => reference.referenceId);
  const claims = shelf<StoreRestockClaimReadModel>((claim) => claim.claimId);
  const copiesOf = (found: StoreRestockClaimReadModel[]) => found.map((claim) => ({ ...claim }));

  return {
    saveSupplier: suppliers.save,
    getSupplierById: suppliers.get,
    getSupplierByCode: suppliers.getByCode,
    listSuppliers: suppliers.listActive,

    savePurchase: purchases.save,
    getPurchaseById: purchases.get,
    listPurchases: purchases.list(newestFirst('createdAt')),
    savePurchaseOrder: orders.save,
    getPurchaseOrderById: orders.get,
    listPurchaseOrders: orders.list(newestFirst('createdAt')),
    saveSupplierInvoice: invoices.save,
    saveIncomingSupplierInvoice: invoices.save,
    getSupplierInvoiceById: invoices.get,
    listSupplierInvoices: invoices.list(oldestFirst('createdAt')),
    saveSupplierReturn: returns.save,
    getSupplierReturnById: returns.get,
    listSupplierReturns: returns.list(),

    saveSupplierPayment: payments.save,
    getSupplierPaymentById: payments.get,
    listSupplierPayments: async (tenantId, supplierId) =>
      payments.select(
        tenantId,
        (payment) => !supplierId || payment.supplierId === supplierId,
        oldestFirst('createdAt'),
      ),
    saveSupplierCreditEntry: credits.save,
    listSupplierCreditEntries: async (tenantId, supplierId) =>
      credits.select(tenantId, (entry) => !supplierId || entry.supplierId === supplierId, oldestFirst('createdAt')),

    saveLandedCost: landedCosts.save,
    async removeLandedCost(tenantId, landedCostId) {
      if ((await landedCosts.get(landedCostId))?.tenantId === tenantId) landedCosts.remove(landedCostId);
    },
    getLandedCostById: landedCosts.get,
    listLandedCostsByPurchase: async (tenantId, purchaseId) =>
      landedCosts.select(
        tenantId,
        (landedCost) => landedCost.purchaseIds.includes(purchaseId),
        newestFirst('updatedAt'),
      ),
    listLandedCosts: landedCosts.list(newestFirst('updatedAt')),

    saveConsignmentAgreement: agreements.save,
    getConsignmentAgreementById: agreements.get,
    listConsignmentAgreements: agreements.list(newestFirst('createdAt')),
    saveConsignmentSettlement: settlements.save,
    getConsignmentSettlementById: settlements.get,
    listConsignmentSettlements: settlements.list(newestFirst('createdAt')),

    saveReorderRule: rules.save,
    getReorderRule: (...key) => rules.get(ruleKey(...key)),
    listReorderRules: rules.list(),
    saveReorderDraft: drafts.save,
    getReorderDraft: drafts.get,
    async deleteReorderDraft(draftId) {
      drafts.remove(draftId);
    },
    listReorderDrafts: drafts.list(newestFirst('updatedAt')),

    saveStoreRestockReference: references.save,
    getLatestStoreRestockReference: async (tenantId, siteId) =>
      references.select(tenantId, (reference) => reference.siteId === siteId, newestFirst('takenAt'))[0] ?? null,
    saveStoreRestockClaim: (claim) => claims.save({ ...claim }),
    async getStoreRestockClaimById(claimId) {
      const claim = await claims.get(claimId);
      return claim && { ...claim };
    },
    listOpenStoreRestockClaims: async (tenantId, siteId) =>
      copiesOf(claims.select(tenantId, (claim) => claim.siteId === siteId && claim.status === 'open')),
    listStoreRestockClaims: async (tenantId, siteId, from, to) =>
      copiesOf(
        claims.select(
          tenantId,
          (claim) => claim.siteId === siteId && claim.claimedAt >= from && claim.claimedAt <= to,
          oldestFirst('claimedAt'),
        ),
      ),
  };
}

const ruleKey = (tenantId: string, productId: string, locationId: string) =>
  JSON.stringify([tenantId, productId, locationId]);
