import { computed } from 'vue';
import { isInvoicingOnly } from '../../core/domain/settings/operation-mode';
import type { OperationMode } from '../../core/types/tenant-config';
import { applyTenantConfig, useTenantConfig } from './useTenantConfig';

/** Whether the company only invoices: no cash, no stock, no purchases. */
export function useOperationMode() {
  const { config } = useTenantConfig();
  return { soloFacturacion: computed(() => isInvoicingOnly(config.value)) };
}

/** The settings screen calls it right after saving, so that the navigation changes at once. */
export const setOperationModeLocal = (operationMode: OperationMode) => applyTenantConfig({ operationMode });
