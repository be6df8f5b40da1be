import { esLineaDeServicio } from '../../domain/documents/service-lines';
import { commitmentKey } from '../../domain/sales/commitments';
import { planLineTransfers, type StockByLocation, type StockThere } from '../../domain/sales/line-transfers';
import { resolveLineSite } from '../../domain/settings/sites';
import type { CoreContext } from '../../types/context';
import type { LocationReadModel } from '../../types/locations';
import type { AddPaymentCommand } from '../../types/sale-commands';
import type { SaleReadModel } from '../../types/sales';
import type { TenantConfig } from '../../types/tenant-config';
import { shipTransfer, transferStock } from '../stock/transfers';
import { heldByOthers } from './claims';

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
  const stock = await stockOfSites(core, sale, tenantConfig, locations);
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

/** The stock of the sale's products at the sites that supply its lines and at those that hand them over. */
async function stockOfSites(
  core: CoreContext,
  sale: SaleReadModel,
  tenantConfig: TenantConfig,
  locations: readonly LocationReadModel[],
): Promise<StockByLocation> {
  const store = core.readModelStore;
  const held = await heldByOthers(core, sale, tenantConfig);
  const stock = new Map<string, StockThere>();
  for (const line of sale.items) {
    if (esLineaDeServicio(line)) continue;
    const sites = [line.originSiteId, line.shipFromSiteId].map((siteId) => {
      return resolveLineSite(locations, sale.locationId, siteId);
    });
    for (const locationId of new Set(sites.flatMap((site) => site.locationIds))) {
      const position = [sale.tenantId, line.productId, locationId] as const;
      const balances = await store.listStockBalancesByProductLocation(...position);
      const layers = line.serialNumbers?.length
        ? await store.listInventoryLayersByProductLocation(...position, null, null, true)
        : [];
      const key = commitmentKey(line.productId, locationId);
      stock.set(key, {
        onHand: balances.reduce((sum, balance) => sum + balance.quantity, 0),
        owned: balances.find((balance) => balance.ownership === 'owned')?.quantity ?? 0,
        promised: held.get(key)?.quantity ?? 0,
        serialNumbers: layers.flatMap((layer) => layer.serialNumbers ?? []),
      });
    }
  }
  return stock;
}
