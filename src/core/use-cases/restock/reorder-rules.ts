import { buildReorderRuleModel } from '../../domain/restock/reorder-rules';
import { requireMinimumRole } from '../../domain/roles';
import type { CommandBase } from '../../types/actor';
import type { CoreContext } from '../../types/context';
import type { ReorderRuleReadModel, SetReorderRule } from '../../types/reorder';
import { newEvent, ownRecord, record, runCommand } from '../frame';

export const listReorderRules = (core: CoreContext, tenantId: string) => core.readModelStore.listReorderRules(tenantId);

export function setReorderRule(core: CoreContext, command: SetReorderRule): Promise<ReorderRuleReadModel> {
  return runCommand(core, null, command, async () => {
    const { actor, productId, locationId, minStock, reorderPoint, targetStock, preferredSupplierId } = command;
    const { tenantId } = actor;
    const store = core.readModelStore;
    requireMinimumRole(actor, 'supervisor');
    ownRecord(await store.getProductById(productId), actor, 'Producto no encontrado.');
    ownRecord(await store.getLocationById(locationId), actor, 'Almacén no encontrado.');
    const stored = await store.getReorderRule(tenantId, productId, locationId);
    const rule = buildReorderRuleModel({
      tenantId,
      productId,
      locationId,
      minStock,
      reorderPoint,
      targetStock,
      preferredSupplierId,
      createdAt: stored?.createdAt,
      nowISO: core.clock.nowISO(),
    });
    await saveReorderRules(core, command, [rule]);
    return rule;
  });
}

/** Each rule is an event of its own: other terminals keep the latest of each product and location. */
export function saveReorderRules(core: CoreContext, command: CommandBase, rules: readonly ReorderRuleReadModel[]) {
  const events = rules.map(({ tenantId: _, updatedAt: __, ...payload }) =>
    newEvent(core, command, {
      aggregateId: `${payload.productId}:${payload.locationId}`,
      aggregateType: 'reorder_rule',
      type: 'ReorderRuleSet',
      payload,
    }),
  );
  return record(core, events, async () => {
    for (const rule of rules) await core.readModelStore.saveReorderRule(rule);
  });
}
