import { envasesEnLaCalle, tiposDeEnvase } from '../../domain/cash/containers';
import { requireSell } from '../../domain/roles';
import type { Actor } from '../../types/actor';
import type { CoreContext } from '../../types/context';

/** Returnable containers that customers hold, over all shifts and tills. */
export async function getEnvasesEnLaCalle(core: CoreContext, { actor }: { actor: Actor }) {
  requireSell(actor);
  const [movements, config] = await Promise.all([
    core.readModelStore.listCashMovementsByConcept(actor.tenantId, 'envases'),
    core.tenantConfigStore.getByTenantId(actor.tenantId),
  ]);
  return envasesEnLaCalle(movements, tiposDeEnvase(config));
}
