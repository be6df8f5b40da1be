import type { AdjustmentSaved, CountEvents } from './adjustments';
import type { Area } from './areas';
import type { AttributeDefinitionReadModel, AttributeValue } from './attributes';
import type { CashMovementInput, CashSessionReadModel, MethodAmount } from './cash';
import type { CategoryReadModel } from './categories';
import type { ConsignmentAgreementReadModel, ConsignmentSettlementReadModel } from './consignment';
import type { CustomerPayment, CustomerReadModel, StoreCreditMovement } from './customers';
import type { FiscalDocument } from './fiscal';
import type { InterSiteSettlement } from './inter-site';
import type { InventoryTakeReadModel } from './inventory-takes';
import type { InitialLoadMark, LocationReadModel } from './locations';
import type { NotificationRecord } from './notifications';
import type { SupplierCreditEntryReadModel, SupplierPaymentReadModel } from './payables';
import type { PriceListReadModel } from './price-lists';
import type { ProductReadModel } from './products';
import type { PromotionReadModel } from './promotions';
import type { LandedCostEvents, PurchaseEvents, PurchaseOrderEvents, SupplierInvoiceEvents } from './purchase-events';
import type { QuotationReadModel } from './quotations';
import type { ReorderDraftReadModel, ReorderRuleReadModel } from './reorder';
import type { SaleReturnReadModel } from './returns';
import type { RevaluationRun, RevaluationSaleDiff } from './revaluation';
import type { SaleEvents } from './sale-events';
import type { SiteReadModel } from './sites';
import type { StockMovementRecorded } from './stock';
import type { StoreRestockClaimReadModel, StoreRestockReferenceReadModel } from './store-restock';
import type { SupplierReturnView } from './supplier-returns';
import type { SupplierReadModel } from './suppliers';
import type { TenantConfig } from './tenant-config';
import type { TransferReadModel } from './transfers';

/** What people enter of a record that is switched on and off but never deleted. */
export type Entered<Model> = Omit<Model, 'tenantId' | 'active' | 'createdAt' | 'updatedAt'>;

/**
 * A record after an edit. `changed` names the fields that the edit changed. For the other fields, the till that
 * receives the event may know something newer than the sender. `entries` are the keys of the prices that were changed
 * in the record's list. If `changed` is absent, the whole record is taken over.
 */
export type Edited<Content> = Content & { changed?: string[]; entries?: string[] };

/**
 * An event that carries its whole record, or says that the record was deleted. `revision` rises with every event that a
 * terminal writes about that record. The backend may deliver a later event first, and then the earlier one must not
 * replace it. Older events have none.
 */
export type Whole<Content> = Content & { revision?: number };

/** Null tells the other terminals that the field was removed. */
type Removable<Model, Field extends keyof Model> = Omit<Model, Field> & { [Name in Field]: Model[Name] | null };

type QuotationStep = Pick<QuotationReadModel, 'quotationId'> & Partial<QuotationReadModel>;

/**
 * What each event of the program carries, by its area and its type. The commands that write events and the terminals
 * that receive them take their types from here.
 */
export interface EventContents {
  sale: SaleEvents;
  sale_return: {
    SaleReturnCreated: { saleReturn: SaleReturnReadModel; documentSeq: number; fiscalSeq?: number };
    SaleReturnInvoiced: { returnId: string; fiscal: FiscalDocument };
  };
  quotation: {
    QuotationCreated: Whole<{ quotation: QuotationReadModel; sequence: number }>;
    QuotationUpdated: Whole<{ quotation: QuotationReadModel }>;
    QuotationSent: QuotationStep;
    QuotationAccepted: QuotationStep;
    QuotationCancelled: QuotationStep;
    QuotationConverted: QuotationStep;
  };
  customer: {
    CustomerCreated: Entered<CustomerReadModel>;
    CustomerUpdated: Edited<Removable<Entered<CustomerReadModel>, 'address' | 'addressUbigeo'>>;
    CustomerDeactivated: { customerId: string };
    CustomerPaymentRecorded: CustomerPayment;
    StoreCreditMovementRecorded: StoreCreditMovement;
  };
  cash_session: {
    CashSessionOpened: {
      sessionId: string;
      openingAmount: number;
      openingAmounts: MethodAmount[];
      cashierId: string;
    };
    /** Its id and time are the event's own. */
    CashMovementAdded: { sessionId: string; movement: CashMovementInput; authorizedBy?: string };
    CashSessionClosed: Pick<
      CashSessionReadModel,
      'sessionId' | 'expectedAmount' | 'countedAmount' | 'countedAmounts' | 'difference' | 'breakdown' | 'voidedSaleIds'
    >;
  };

  product: {
    ProductCreated: Entered<ProductReadModel>;
    ProductUpdated: Edited<Omit<Entered<ProductReadModel>, 'baseUnitCode'>>;
    ProductActivated: { productId: string };
    ProductDeactivated: { productId: string };
  };
  category: {
    CategoryCreated: Entered<CategoryReadModel>;
    CategoryUpdated: Edited<Entered<CategoryReadModel>>;
    CategoryDeactivated: { categoryId: string };
  };
  attribute: {
    AttributeDefined: Omit<Entered<AttributeDefinitionReadModel>, 'values'>;
    AttributeUpdated: Edited<Omit<Entered<AttributeDefinitionReadModel>, 'values'>>;
    AttributeActivated: { attributeId: string };
    AttributeDeactivated: { attributeId: string };
    AttributeValueAdded: { attributeId: string } & Pick<AttributeValue, 'valueId' | 'value'>;
    AttributeValueDeactivated: { attributeId: string; valueId: string };
  };
  price_list: {
    PriceListCreated: Entered<PriceListReadModel>;
    PriceListUpdated: Edited<Entered<PriceListReadModel>>;
    PriceListActivated: { priceListId: string };
    PriceListDeactivated: { priceListId: string };
  };
  promotion: {
    PromotionCreated: PromotionReadModel;
    PromotionUpdated: PromotionReadModel;
    PromotionActivated: PromotionReadModel;
    PromotionDeactivated: PromotionReadModel;
  };

  inventory: { StockMovementRecorded: StockMovementRecorded };
  adjustment: AdjustmentEvents;
  inventory_take: { InventoryTakeSaved: Whole<{ take: InventoryTakeReadModel; internalSeq?: number }> };
  transfer: {
    TransferCompleted: TransferSaved;
    TransferShipped: TransferSaved;
    TransferReceived: TransferSaved;
    TransferCancelled: TransferSaved;
    DispatchGuideIssued: TransferSaved;
  };
  revaluation: { RevaluationRunCompleted: RevaluationRun & { diffs: RevaluationSaleDiff[] } };

  supplier: {
    SupplierCreated: Entered<SupplierReadModel>;
    SupplierUpdated: Edited<Entered<SupplierReadModel>>;
    SupplierReactivated: { supplierId: string };
    SupplierDeactivated: { supplierId: string };
    SupplierPaymentRecorded: SupplierPaymentReadModel;
    SupplierPaymentApproved: SupplierPaymentReadModel;
    SupplierCreditEntryRecorded: SupplierCreditEntryReadModel;
  };
  purchase_order: PurchaseOrderEvents;
  purchase: PurchaseEvents;
  supplier_invoice: SupplierInvoiceEvents;
  supplier_return: {
    SupplierReturnCreated: Whole<{ supplierReturn: SupplierReturnView }>;
    SupplierReturnResolved: Whole<{ supplierReturn: SupplierReturnView }>;
  };
  landed_cost: LandedCostEvents;
  consignment: {
    ConsignmentAgreementCreated: ConsignmentAgreementReadModel;
    ConsignmentAgreementClosed: { agreementId: string; endsAt: string };
    ConsignmentStockReceived: StockMovementRecorded;
    ConsignmentStockReturned: StockMovementRecorded;
    ConsignmentSettlementCreated: ConsignmentSettlementReadModel;
  };
  reorder_rule: { ReorderRuleSet: Omit<ReorderRuleReadModel, 'tenantId' | 'updatedAt'> };
  reorder_draft: {
    ReorderDraftSaved: Whole<{ draft: ReorderDraftReadModel }>;
    ReorderDraftDeleted: Whole<{ draftId: string }>;
  };

  location: {
    LocationCreated: EnteredLocation;
    LocationUpdated: Edited<EnteredLocation>;
    LocationActivated: { locationId: string };
    LocationDeactivated: { locationId: string };
    LocationSiteAssigned: { locationId: string; siteId: string };
    LocationInitialLoadSet: { locationId: string; initialLoad: InitialLoadMark | null };
  };
  site: {
    SiteCreated: Entered<SiteReadModel>;
    SiteUpdated: Edited<Removable<Entered<SiteReadModel>, 'transferMode' | 'restock' | 'yape'>>;
    SiteActivated: { siteId: string; active: true };
    SiteDeactivated: { siteId: string; active: false };
    StoreRestockClaimSaved: { claim: StoreRestockClaimReadModel };
    StoreRestockReferenceTaken: { reference: StoreRestockReferenceReadModel };
  };
  inter_site_settlement: {
    InterSiteSettlementRecorded: { settlement: InterSiteSettlement; internalSeq: number };
    InterSiteSettlementVoided: Pick<InterSiteSettlement, 'settlementId' | 'voidedAt' | 'voidedBy' | 'voidReason'>;
  };

  /** The event's time is the configuration's version. */
  tenant: { TenantConfigUpdated: TenantConfig };
  work_session: {
    WorkerClockedIn: { workSessionId: string; cashierId: string; name: string; clockInAt: string };
    WorkerClockedOut: { workSessionId: string; clockOutAt: string };
  };
  notification: {
    NotificationRaised: NotificationRecord;
    NotificationRead: { notificationId: string; userId: string; readAt: string };
  };
}

interface AdjustmentEvents extends CountEvents {
  AdjustmentSaved: Whole<AdjustmentSaved>;
}

/** Site and initial load have events of their own. */
type EnteredLocation = Omit<Entered<LocationReadModel>, 'siteId' | 'initialLoad'>;

interface TransferSaved {
  transfer: TransferReadModel;
  internalSeq?: number;
  reason?: string;
}

export type EventType<Name extends Area> = Extract<keyof EventContents[Name], string>;
