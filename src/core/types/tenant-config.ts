import type { CommandBase } from './actor';
import type { PriceOverridePolicy } from './price-lists';

export type MeasurementMode = 'simple' | 'base_with_presentations' | 'advanced';
export type ProcurementMode = 'direct_purchase_only' | 'purchase_order_optional' | 'purchase_order_required';
export type InventoryPolicy = 'no_negative_stock' | 'allow_negative_stock';
/** First in, first out; or first to expire, first out. */
export type StockRotationPolicy = 'FIFO' | 'FEFO';
export type CostMethod = 'FIFO' | 'AVG' | 'STANDARD';
export type PaymentPolicy = 'full_only' | 'partial_allowed';
export type CategoryCodeGeneration = 'manual' | 'auto';
export type SaleNegativePolicy = 'block' | 'allow_provisional';
export type SaleSearchMode = 'rapido' | 'asesorado';
export type SaleDeliveryMode = 'instant' | 'staged';
export type TransferMode = 'one_step' | 'two_step';
export type TransferReceiptMode = 'quick' | 'detailed';
export type PriceListOverridePolicy = 'off' | 'permission' | 'supervisor';
export type TaxRegime = 'general' | 'rer' | 'rus' | 'exonerado';
export type FreightAllocation = 'value' | 'quantity';
export type ReceiptApprovalMode = 'off' | 'signoff' | 'gating';
export type PurchaseOrderApproval = 'off' | 'always' | 'above_amount';
export type OperationMode = 'full' | 'invoicing_only';

export type PaymentMethodKind = 'cash' | 'card' | 'transfer' | 'wallet' | 'credit' | 'other';
/** How the close of a shift checks the method: money counted, an amount declared, or nothing to check. */
export type ReconciliationMode = 'counted' | 'declared' | 'auto';

export interface PaymentMethod {
  /** Stored on every payment. */
  code: string;
  label: string;
  kind: PaymentMethodKind;
  reconciliationMode: ReconciliationMode;
  active: boolean;
  requiresReference: boolean;
  allowSplit: boolean;
  icon: string;
  /** "#" and six hexadecimal digits. */
  color: string;
  /** Absent: cash and wallets do. */
  tracksShiftBalance?: boolean;
  /** The largest cash movement without a supervisor. */
  movementLimit?: number;
}

export interface BusinessProfile {
  tradeName: string;
  legalName: string;
  /** The business's RUC. */
  taxId: string;
  address: string;
  addressUbigeo?: string;
  phone: string;
  email: string;
  currency: string;
  logo: string;
  /** Account at the Banco de la Nación that receives detracciones. */
  detractionAccount?: string;
}

/** The numbers of days from which the reorder suggestions are calculated. */
export interface DemandPlanning {
  windowDays: number;
  leadTimeDays: number;
  safetyDays: number;
  coverDays: number;
}

/** The discount that applies while at least `desdeDias` days are left to the expiry. */
export interface MarkdownStep {
  desdeDias: number;
  pct: number;
}

/** Who sees a screen. */
export type NavAccessLevel = 'all' | 'receiver' | 'manage' | 'admin';
export type NavAccess = Record<string, NavAccessLevel>;

/** The percentage kept on a customer's return, by its reason. */
export type RestockingFeePolicy = Partial<
  Record<'changed_mind' | 'wrong_item' | 'defective' | 'damaged' | 'other', number>
>;

/** A returnable container and the deposit that the customer leaves for it. */
export interface ContainerType {
  code: string;
  label: string;
  deposit: number;
  active: boolean;
}

/** The four-character series registered with the tax authority, by the document that carries it. */
export interface FiscalSeries {
  boleta?: string;
  factura?: string;
  ncBoleta?: string;
  ncFactura?: string;
}

/** A place that numbers documents: an internal series, the terminal that holds it and its fiscal series. */
export interface EmissionPoint {
  /** 1 to 99. */
  series: number;
  label: string;
  terminalId?: string;
  fiscalSeries?: FiscalSeries;
}

/** Every policy of one business. What an absent optional field means is said in its comment. */
export interface TenantConfig {
  tenantId: string;
  measurementMode: MeasurementMode;
  procurementMode: ProcurementMode;
  inventoryPolicy: InventoryPolicy;
  stockRotationPolicy: StockRotationPolicy;
  costMethod: CostMethod;
  /** "full_only": a sale is charged at once; "partial_allowed": deposits and layaways. */
  paymentPolicy: PaymentPolicy;
  categoryCodeGeneration: CategoryCodeGeneration;
  /** Absent: "block". */
  saleNegativePolicy?: SaleNegativePolicy;
  /** Absent: "rapido". */
  saleSearchMode?: SaleSearchMode;
  /** Absent: "instant". */
  saleDeliveryMode?: SaleDeliveryMode;
  transferMode: TransferMode;
  transferReceiptMode: TransferReceiptMode;
  requireShiftLogin: boolean;
  /** Absent: true. */
  practiceEnabled?: boolean;
  /** Absent: true. */
  blindCashClose?: boolean;
  invoiceMatchTolerancePct?: number;
  invoiceMatchToleranceAmount?: number;
  invoiceMatchThreeWay: boolean;
  /** Absent: true. */
  purchasePricesIncludeIgv?: boolean;
  /** Absent: true. */
  salePricesIncludeIgv?: boolean;
  returnWindowDays: number;
  /** A return above this total needs an administrator; 0: none does. */
  returnApprovalThreshold: number;
  layawayDays: number;
  priceOverridePolicy: PriceOverridePolicy;
  /** With "above_pct": the discount, in percent, that is allowed without a supervisor. */
  priceOverrideMaxDiscountPct: number;
  priceListOverride: PriceListOverridePolicy;
  timeZone: string;
  /** Absent: true. */
  blockSaleBelowCost?: boolean;
  creditTermDays: number;
  /** Absent: "general". */
  taxRegime?: TaxRegime;
  freightAllocationDefault: FreightAllocation;
  demandPlanning?: DemandPlanning;
  markdownLadder?: MarkdownStep[];
  receiptApprovalMode: ReceiptApprovalMode;
  purchaseOrderApproval: PurchaseOrderApproval;
  purchaseOrderApprovalThreshold: number;
  productNameTemplate?: string[];
  /** In display order. */
  paymentMethods: PaymentMethod[];
  defaultReceiveLocationId?: string;
  businessProfile?: BusinessProfile;
  navAccess?: NavAccess;
  restockingFeePolicy?: RestockingFeePolicy;
  /** Absent: the example list; empty: the shop keeps none. */
  containerTypes?: ContainerType[];
  emissionPoints?: EmissionPoint[];
  /** Above it, charging without DNI or RUC shows a warning. Absent: 700. */
  customerDocThreshold?: number;
  /** Absent: "full". */
  operationMode?: OperationMode;
  /** An invoice above it carries detracción. Absent: 700. */
  detractionThreshold?: number;
}

/** The policies to change; an absent one stays. */
export type PolicyChanges = Partial<
  Omit<
    TenantConfig,
    'tenantId' | 'paymentMethods' | 'businessProfile' | 'navAccess' | 'emissionPoints' | 'demandPlanning'
  >
> & {
  /** An absent figure stays. */
  demandPlanning?: Partial<DemandPlanning>;
  /** Null removes the matrix. */
  navAccess?: NavAccess | null;
  /** Null removes the points. */
  emissionPoints?: EmissionPoint[] | null;
};

export type UpdatePoliciesCommand = CommandBase & PolicyChanges;

export interface UpdatePaymentMethodsCommand extends CommandBase {
  paymentMethods: PaymentMethod[];
}

/** The fields to change; an absent one stays. */
export type UpdateBusinessProfileCommand = CommandBase & Partial<BusinessProfile>;
