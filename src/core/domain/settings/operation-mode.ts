/*
 * Reads the operation mode from a configuration; a missing configuration or an unset mode counts
 * as "full".
 */
import type { OperationMode, TenantConfig } from '../../types/tenant-config';

type WithMode = Pick<TenantConfig, 'operationMode'> | null | undefined;

export const operationModeOf = (config: WithMode): OperationMode => config?.operationMode ?? 'full';

export const isInvoicingOnly = (config: WithMode) => config?.operationMode === 'invoicing_only';
