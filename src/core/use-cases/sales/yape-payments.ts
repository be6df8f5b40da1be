import { paymentParts } from '../../domain/sales/sale-model';
import { cuentaYapeVigente, esMetodoYape, sellarPagoYape } from '../../domain/sales/yape';
import type { Actor } from '../../types/actor';
import type { CoreContext } from '../../types/context';
import type { PaymentInput } from '../../types/sales';
import type { TenantConfig } from '../../types/tenant-config';

/** The Yape account of the site to which a location belongs. */
async function yapeAccountAt(core: CoreContext, locationId: string) {
  const location = await core.readModelStore.getLocationById(locationId);
  const site = location?.siteId ? await core.readModelStore.getSiteById(location.siteId) : null;
  return cuentaYapeVigente(site?.yape);
}

/** The payment as it is recorded: every Yape part says into which account it went and who saw it arrive. */
export async function stampYape(
  core: CoreContext,
  { userId }: Actor,
  { paymentMethods }: TenantConfig,
  locationId: string,
  payment: PaymentInput,
  at: string,
) {
  const codes = new Set(paymentMethods.filter(esMetodoYape).map(({ code }) => code));
  const byYape = paymentParts(payment).some(({ methodCode }) => codes.has(methodCode));
  const account = byYape ? await yapeAccountAt(core, locationId) : undefined;
  return sellarPagoYape(payment, account, codes, userId, at);
}
