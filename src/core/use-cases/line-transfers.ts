import { availableQuantity, commitmentKey, computeCommitments } from '../domain/commitments';
import { esLineaDeServicio } from '../domain/detraccion';
import { planLineTransfers, type StockAtSite, stockAtSiteKey } from '../domain/line-transfers';
import { roundQuantity } from '../domain/rounding';
import { resolveLineSite } from '../domain/sites';
import type { CoreContext } from '../types/context';
import type { LocationReadModel } from '../types/locations';
import type { AddPaymentCommand } from '../types/sale-commands';
import type { SaleReadModel } from '../types/sales';
import type { TenantConfig } from '../types/tenant-config';
import { shipTransfer, transferStock } from './transfers';

export interface LineTransfers {
  transferIds: string[];
  /** Lines whose goods are on the road: they are delivered once they have arrived. */
  lineasEnTransito: ReadonlySet<number>;
}

/** Brings the goods that a sale takes from one site to the site that hands them over, as far as that one lacks them. */
export async function ensureLineTransfers(
  core: CoreContext,
  { actor, terminalId, terminalSeries }: Pick<AddPaymentCommand, 'actor' | 'terminalId' | 'terminalSeries'>,
  sale: SaleReadModel,
  tenantConfig: TenantConfig,
  locations: readonly LocationReadModel[],
): Promise<LineTransfers> {
  if (!sale.items.some(({ originSiteId, shipFromSiteId }) => originSiteId || shipFromSiteId)) {
    return { transferIds: [], lineasEnTransito: new Set() };
  }
  const sites = await core.readModelStore.listSites(sale.tenantId, true);
  const stock = await stockAtSites(core, sale, tenantConfig, locations);
  const plans = planLineTransfers(sale, locations, sites, tenantConfig.transferMode, stock);

  const transferIds: string[] = [];
  const lineasEnTransito = new Set<number>();
  for (const { sourceLocationId, destinationLocationId, twoStep, lines, lineIndexes } of plans) {
    const transfer = twoStep ? shipTransfer : transferStock;
    const { transferId } = await transfer(core, {
      actor,
      terminalId,
      terminalSeries,
      sourceLocationId,
      destinationLocationId,
      lines,
      reason: `Venta ${sale.orderNumber ?? sale.documentNumber ?? sale.saleId}`,
      derivedFrom: { kind: 'sale', id: sale.saleId },
    });
    transferIds.push(transferId);
    if (twoStep) for (const index of lineIndexes) lineasEnTransito.add(index);
  }
  return { transferIds, lineasEnTransito };
}

/** What the dispatching sites hold of the sale's products, less what other sales have claimed. */
async function stockAtSites(
  core: CoreContext,
  sale: SaleReadModel,
  { layawayDays }: TenantConfig,
  locations: readonly LocationReadModel[],
) {
  const store = core.readModelStore;
  const committed = computeCommitments(await store.findSales(sale.tenantId, { tipo: 'apartan' }), core.clock.nowISO(), {
    layawayDays,
    excludeSaleId: sale.saleId,
  });
  const stock = new Map<string, StockAtSite>();
  for (const line of sale.items) {
    const { siteId, locationIds } = resolveLineSite(locations, sale.locationId, line.shipFromSiteId);
    const key = stockAtSiteKey(line.productId, siteId);
    if (esLineaDeServicio(line) || stock.has(key)) continue;
    const serialNumbers: string[] = [];
    let onHand = 0;
    let promised = 0;
    for (const locationId of locationIds) {
      const position = [sale.tenantId, line.productId, locationId] as const;
      for (const balance of await store.listStockBalancesByProductLocation(...position)) onHand += balance.quantity;
      promised += committed.get(commitmentKey(line.productId, locationId))?.quantity ?? 0;
      if (!line.serialNumbers?.length) continue;
      const layers = await store.listInventoryLayersByProductLocation(...position, null, null, true);
      serialNumbers.push(...layers.flatMap((layer) => layer.serialNumbers ?? []));
    }
    stock.set(key, { free: roundQuantity(availableQuantity(onHand, promised)), serialNumbers });
  }
  return stock;
}
