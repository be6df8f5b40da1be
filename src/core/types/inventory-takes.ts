import type { CommandBase } from './actor';
import type { ProductCost } from './adjustments';

export type InventoryTakeType = 'saldo_inicial' | 'conteo_fisico';

export type InventoryTakeStatus = 'open' | 'closed';

/** A counting campaign, "TI-…"; its count sheets are the adjustments that carry its id. */
export interface InventoryTakeReadModel {
  tenantId: string;
  takeId: string;
  documentNumber: string;
  type: InventoryTakeType;
  locationIds: string[];
  status: InventoryTakeStatus;
  startDate: string;
  plannedEndDate?: string;
  note?: string;
  createdBy: string;
  createdAt: string;
  terminalId: string;
  closedAt?: string;
  closedBy?: string;
}

export interface CreateInventoryTake extends CommandBase {
  terminalSeries: string;
  type: InventoryTakeType;
  locationIds: string[];
  startDate: string;
  plannedEndDate?: string;
  note?: string;
}

export interface ApproveTakeProducts extends CommandBase {
  takeId: string;
  productIds: string[];
  unitCosts?: ProductCost[];
}

export interface CloseInventoryTake extends CommandBase {
  takeId: string;
}
