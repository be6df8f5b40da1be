import type {
  DemandParams,
  ReorderDraftReadModel,
  ReorderPointSuggestion,
  ReorderPurchaseOrdersResult,
  ReorderRuleReadModel,
  ReorderSuggestionRow,
  ReorderTransfersResult,
  SaveReorderDraft,
  SetReorderRule,
  TransferSuggestion,
} from '../reorder';
import type { StoreRestockControl, StoreRestockControlQuery } from '../restock-control';
import type {
  ClaimStoreRestock,
  CompleteStoreRestock,
  SetStoreCapacities,
  StoreCapacities,
  StoreRestockClaimReadModel,
  StoreRestockDone,
  StoreRestockList,
  StoreRestockSiteSummary,
} from '../store-restock';
import type { PackingTable, Request } from './form';

/** A supervisor's consent at this terminal. */
export interface SupervisorAuth {
  cashierId: string;
  pin: string;
}

/** What to buy, and what to bring from the warehouses to the shop floor. */
export interface RestockOperations {
  listReorderRules(): ReorderRuleReadModel[];
  setReorderRule(rule: Request<SetReorderRule>): ReorderRuleReadModel;
  /** For every location unless one is named. */
  getReorderSuggestions(locationId?: string): ReorderSuggestionRow[];
  suggestReorderPoints(params?: DemandParams): ReorderPointSuggestion[];
  /** Latest change first. */
  listReorderDrafts(): ReorderDraftReadModel[];
  saveReorderDraft(draft: Request<SaveReorderDraft>): ReorderDraftReadModel;
  deleteReorderDraft(draft: { draftId: string }): void;
  generateReorderPurchaseOrders(): ReorderPurchaseOrdersResult;
  getTransferSuggestions(): TransferSuggestion[];
  generateReorderTransfers(): ReorderTransfersResult;

  getStoreRestockList(siteId: string): StoreRestockList;
  getStoreRestockOverview(): StoreRestockSiteSummary[];
  claimStoreRestock(claim: Request<ClaimStoreRestock>): StoreRestockClaimReadModel;
  releaseStoreRestockClaim(claimId: string): StoreRestockClaimReadModel;
  completeStoreRestock(
    round: Request<CompleteStoreRestock, 'authorizedBy'> & { supervisorAuth?: SupervisorAuth },
  ): StoreRestockDone;
  getStoreCapacities(siteId: string): StoreCapacities;
  setStoreCapacities(capacities: Request<SetStoreCapacities>): { saved: number };
  getStoreRestockControl(period: Omit<StoreRestockControlQuery, 'actor'>): StoreRestockControl;
}

export const restockOperations: PackingTable<RestockOperations> = {
  listReorderRules: 'none',
  setReorderRule: 'given',
  getReorderSuggestions: 'given',
  suggestReorderPoints: 'given',
  listReorderDrafts: 'none',
  saveReorderDraft: 'given',
  deleteReorderDraft: 'given',
  generateReorderPurchaseOrders: 'none',
  getTransferSuggestions: 'none',
  generateReorderTransfers: 'none',

  getStoreRestockList: 'given',
  getStoreRestockOverview: 'none',
  claimStoreRestock: 'given',
  releaseStoreRestockClaim: 'given',
  completeStoreRestock: 'given',
  getStoreCapacities: 'given',
  setStoreCapacities: 'given',
  getStoreRestockControl: 'given',
};
