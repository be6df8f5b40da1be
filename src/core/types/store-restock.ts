import type { Actor, CommandBase } from './actor';

/** What was on the shop floor at one moment. The shop floor is refilled to these levels. */
export interface StoreRestockReferenceReadModel {
  tenantId: string;
  referenceId: string;
  siteId: string;
  locationId: string;
  takenAt: string;
  takenBy: string;
  /** Why it was recorded; "tienda_completa": a person saw that the shop floor was full. */
  source: string;
  /** Quantity by product. */
  levels: Record<string, number>;
  authorizedBy?: string;
}

/** "Lo llevo": who is carrying what from the warehouse to the shop floor. */
export interface StoreRestockClaimReadModel {
  tenantId: string;
  claimId: string;
  siteId: string;
  productId: string;
  quantity: number;
  claimedBy: string;
  claimedAt: string;
  status: 'open' | 'released' | 'done';
  closedAt?: string;
  transferId?: string;
}

export interface RestockSourceQuantity {
  locationId: string;
  quantity: number;
}

/** How much of a product fits on the shelf, declared ("capacidad") or seen when it was full ("foto"). */
export interface RestockCapacity {
  capacity: number;
  reorderPoint?: number;
  basis: 'foto' | 'capacidad';
}

export type RestockBasis = RestockCapacity['basis'] | 'vendido';

export type RestockUrgency = 'agotado' | 'bajo' | 'normal';

/** One product that the shop floor needs now. */
export interface StoreRestockRow {
  productId: string;
  inStore: number;
  /** The level that it is restocked to. */
  reference: number;
  toRestock: number;
  /** What the warehouses can give together. */
  inBackroom: number;
  shortInBackroom: boolean;
  urgency: RestockUrgency;
  late: boolean;
  openSince?: string;
  outOfStockSince?: string;
  basis: RestockBasis;
  /** What each warehouse can give, in their order of priority. */
  sources?: RestockSourceQuantity[];
}

/** Owned goods that entered or left a location. */
export interface StockChange {
  at: string;
  productId: string;
  /** Below zero for what left. */
  delta: number;
}

/** "entrada": brought from a warehouse or a supplier. */
export interface ShopFloorChange extends StockChange {
  tipo: 'venta' | 'entrada' | 'otro';
}

export interface RestockMinutes {
  outOfStockMinutes: number;
  normalMinutes: number;
}

export interface StoreRestockList {
  siteId: string;
  fromLocationId: string;
  fromLocationIds: string[];
  toLocationId: string;
  minutes: RestockMinutes;
  reference: StoreRestockReferenceReadModel | null;
  claims: StoreRestockClaimReadModel[];
  rows: StoreRestockRow[];
  /** How many listed products have no capacity. */
  sinCapacidad: number;
}

/** One site's shop floor in figures. */
export interface StoreRestockSiteSummary {
  siteId: string;
  siteName: string;
  /** Products that it needs. */
  pending: number;
  late: number;
  /** Products that somebody is carrying. */
  inProgress: number;
}

export interface StoreCapacityRow {
  productId: string;
  inStore: number;
  ratePerDay: number;
  /** The most that the shop floor held within `dias`; absent when it held nothing. */
  maxInStore?: number;
  capacity?: number;
  reorderPoint?: number;
  basis: RestockBasis;
}

export interface StoreCapacities {
  siteId: string;
  toLocationId: string;
  dias: number;
  rows: StoreCapacityRow[];
}

/** A question about one site. */
export interface SiteQuery {
  actor: Actor;
  siteId: string;
}

export interface TakeStoreRestockReference extends CommandBase {
  siteId: string;
  source: string;
  authorizedBy?: string;
}

/** Tells the other terminals who is bringing the product. */
export interface ClaimStoreRestock extends CommandBase {
  siteId: string;
  productId: string;
  quantity: number;
}

export interface ReleaseStoreRestockClaim extends CommandBase {
  claimId: string;
}

export interface RestockedLine {
  productId: string;
  /** 0 with a claim: nothing was brought after all. */
  quantity: number;
  /** Absent: from the warehouses in their order of priority. */
  sourceLocationId?: string;
  claimId?: string;
}

export interface CompleteStoreRestock extends CommandBase {
  siteId: string;
  lines: RestockedLine[];
  /** The supervisor who confirmed with a PIN, when the terminal asked for one. */
  authorizedBy?: string;
}

/** Empty when nothing was moved. */
export interface StoreRestockDone {
  transferId?: string;
  transferIds?: string[];
  /** The numbers of all transfers. */
  internalNumber?: string;
}

export interface StoreCapacityInput {
  productId: string;
  /** 0 removes it. */
  capacity: number;
  reorderPoint?: number;
}

export interface SetStoreCapacities extends CommandBase {
  siteId: string;
  items: StoreCapacityInput[];
}
