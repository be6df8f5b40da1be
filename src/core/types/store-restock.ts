/** How full the shop floor was at one moment: what it is restocked to. */
export interface StoreRestockReferenceReadModel {
  tenantId: string;
  referenceId: string;
  siteId: string;
  locationId: string;
  takenAt: string;
  takenBy: string;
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
  reference: number;
  toRestock: number;
  inBackroom: number;
  shortInBackroom: boolean;
  urgency: RestockUrgency;
  late: boolean;
  openSince?: string;
  outOfStockSince?: string;
  basis: RestockBasis;
  sources?: RestockSourceQuantity[];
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

export interface StoreCapacityRow {
  productId: string;
  inStore: number;
  ratePerDay: number;
  maxInStore: number;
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
