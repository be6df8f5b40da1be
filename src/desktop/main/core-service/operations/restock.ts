import type { Asynchronous } from '../../../../core/types/operations/form';
import type { RestockOperations } from '../../../../core/types/operations/restock';
import {
  deleteReorderDraft,
  listReorderDrafts,
  saveReorderDraft,
} from '../../../../core/use-cases/restock/reorder-drafts';
import {
  generateReorderPurchaseOrders,
  generateReorderTransfers,
} from '../../../../core/use-cases/restock/reorder-generation';
import { listReorderRules, setReorderRule } from '../../../../core/use-cases/restock/reorder-rules';
import { getTransferSuggestions, suggestReorderPoints } from '../../../../core/use-cases/restock/reorder-suggestions';
import { claimStoreRestock, releaseStoreRestockClaim } from '../../../../core/use-cases/restock/restock-claims';
import { completeStoreRestock } from '../../../../core/use-cases/restock/restock-round';
import { setStoreCapacities } from '../../../../core/use-cases/restock/store-capacities';
import type { CoreService } from '../core-service';
import { command, heavyActorQuery, heavyRead, idCommand, signed, tenantQuery } from '../forms';
import { authorizeBySupervisor } from '../shift';

export const restock = (service: CoreService): Asynchronous<RestockOperations> => ({
  listReorderRules: tenantQuery(service, listReorderRules),
  setReorderRule: command(service, setReorderRule),
  getReorderSuggestions: heavyRead(service, 'getReorderSuggestions', (locationId?: string) => [
    service.tenantId,
    { locationId },
  ]),
  suggestReorderPoints: tenantQuery(service, suggestReorderPoints),
  listReorderDrafts: tenantQuery(service, listReorderDrafts),
  saveReorderDraft: command(service, saveReorderDraft),
  deleteReorderDraft: command(service, deleteReorderDraft),
  generateReorderPurchaseOrders: async () =>
    generateReorderPurchaseOrders(service.requireContext(), await signed(service, {})),
  getTransferSuggestions: tenantQuery(service, getTransferSuggestions),
  generateReorderTransfers: async () => generateReorderTransfers(service.requireContext(), await signed(service, {})),

  getStoreRestockList: heavyRead(service, 'getStoreRestockList', (siteId: string) => [
    { actor: service.actor, siteId },
  ]),
  getStoreRestockOverview: heavyRead(service, 'getStoreRestockOverview', () => [service.actor]),
  claimStoreRestock: command(service, claimStoreRestock),
  releaseStoreRestockClaim: idCommand(service, 'claimId', releaseStoreRestockClaim),
  async completeStoreRestock({ supervisorAuth, ...round }) {
    const supervisor =
      supervisorAuth && (await authorizeBySupervisor(service, supervisorAuth.cashierId, supervisorAuth.pin));
    return completeStoreRestock(service.requireContext(), {
      ...(await signed(service, round)),
      // Only the supervisor whose PIN was just checked counts, whatever the window sent.
      authorizedBy: supervisor?.userId,
    });
  },
  getStoreCapacities: heavyRead(service, 'getStoreCapacities', (siteId: string) => [{ actor: service.actor, siteId }]),
  setStoreCapacities: command(service, setStoreCapacities),
  getStoreRestockControl: heavyActorQuery(service, 'getStoreRestockControl'),
});
