import { cuentaYapeVigente } from '../../../core/domain/sales/yape';
import type { usePos } from '../../stores/pos-store';

/** Where this till stands and the Yape account that the place takes payments with; whatever can't be read is absent. */
export async function readTillSite(pos: ReturnType<typeof usePos>) {
  const [siteId, sites] = await Promise.all([
    pos.getTerminalSiteId().catch(() => ''),
    pos.listSites(false).catch(() => []),
  ]);
  const site = sites.find((known) => known.siteId === siteId);
  return { siteId, site, account: cuentaYapeVigente(site?.yape) };
}
