import { roundTo } from '../../domain/rounding';
import type { OversoldAlert, OversoldStore } from '../../types/ports';
import type { InventoryRecords } from '../../types/read-model-store';

/** Finds goods that two terminals sold while they were offline. Only the server can see that. */
export class InMemoryOversoldStore implements OversoldStore {
  private readonly alerts = new Set<string>();

  constructor(private readonly readModelStore: Pick<InventoryRecords, 'listStockMovements'>) {}

  async getOnHand(
    tenantId: string,
    productId: string,
    locationId: string,
    ownership: string,
    consignmentAgreementId?: string,
  ) {
    const moved = (await this.readModelStore.listStockMovements(tenantId)).filter(
      (movement) =>
        movement.productId === productId &&
        movement.locationId === locationId &&
        movement.ownership === ownership &&
        movement.consignmentAgreementId === consignmentAgreementId,
    );
    return roundTo(
      moved.reduce((sum, { type, quantity }) => (type === 'out' ? sum - quantity : sum + quantity), 0),
      4,
    );
  }

  async recordOversoldAlert({ triggeredByEventId }: OversoldAlert) {
    if (this.alerts.has(triggeredByEventId)) return null;
    this.alerts.add(triggeredByEventId);
    return { firstSeenAt: new Date().toISOString() };
  }

  /** The ids of the events that caused the alerts. */
  listAlerts() {
    return [...this.alerts];
  }
}
