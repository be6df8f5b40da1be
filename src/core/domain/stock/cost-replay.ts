import type { InventoryLayerReadModel } from '../../types/stock';
import type { CostMethod, StockRotationPolicy } from '../../types/tenant-config';
import { positionKey } from '../quantity-map';
import { roundMoney, roundQuantity } from '../rounding';
import { inRotation } from './stock-layers';

/** A layer as it stands at one moment of the replayed past; the stored one stays as it is. */
type ReplayedLayer = Pick<
  InventoryLayerReadModel,
  'ownership' | 'consignmentAgreementId' | 'expiresAt' | 'unitCost' | 'effectiveAt' | 'createdAt'
> & { remaining: number };

/** All layers by product and location, each with the quantity that once entered. */
export type ReplayedStock = Map<string, ReplayedLayer[]>;

export function stockFromTheStart(layers: readonly InventoryLayerReadModel[]): ReplayedStock {
  const stock: ReplayedStock = new Map();
  for (const layer of layers) {
    const key = positionKey(layer.productId, layer.locationId);
    const replayed = { ...layer, remaining: layer.originalQuantity };
    const there = stock.get(key);
    if (there) there.push(replayed);
    else stock.set(key, [replayed]);
  }
  return stock;
}

export interface Outflow {
  productId: string;
  locationId: string;
  at: string;
  quantity: number;
}

/** What an outflow took, and what it could have taken. */
export interface ReplayedOutflow {
  missing: number;
  /** Cost of the goods taken. */
  cost: number;
  available: { quantity: number; cost: number };
}

/** Owned goods go first, then consigned ones agreement by agreement; what entered later cannot have been sold. */
export function replayOutflow(
  stock: ReplayedStock,
  { productId, locationId, at, quantity }: Outflow,
  rotation: StockRotationPolicy,
): ReplayedOutflow {
  const candidates = (stock.get(positionKey(productId, locationId)) ?? []).filter(
    (layer) => layer.effectiveAt <= at && layer.remaining > 0,
  );
  const available = {
    quantity: candidates.reduce((sum, layer) => sum + layer.remaining, 0),
    cost: candidates.reduce((sum, layer) => sum + layer.remaining * layer.unitCost, 0),
  };
  const agreements = candidates.flatMap((layer) =>
    layer.ownership === 'consigned' && layer.consignmentAgreementId ? [layer.consignmentAgreementId] : [],
  );
  const groups = [
    candidates.filter((layer) => layer.ownership === 'owned'),
    ...[...new Set(agreements)]
      .sort()
      .map((agreement) => candidates.filter((layer) => layer.consignmentAgreementId === agreement)),
  ];

  let missing = roundQuantity(quantity);
  let cost = 0;
  for (const layer of groups.flatMap((group) => inRotation(group, rotation))) {
    if (missing <= 0) break;
    const take = Math.min(missing, layer.remaining);
    layer.remaining = roundQuantity(layer.remaining - take);
    missing = roundQuantity(missing - take);
    cost += take * layer.unitCost;
  }
  return { missing, cost, available };
}

export function costOfLine(
  method: CostMethod,
  quantity: number,
  standardCost: number,
  { cost, available }: ReplayedOutflow,
) {
  if (method === 'FIFO') return roundMoney(cost);
  if (method === 'STANDARD' && standardCost > 0) return roundMoney(quantity * standardCost);
  return available.quantity > 0 ? roundMoney((quantity * available.cost) / available.quantity) : 0;
}
