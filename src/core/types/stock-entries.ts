import type { CommandBase } from './actor';
import type { StockMovementResult } from './stock';

export interface RecordStockEntry extends CommandBase {
  productId: string;
  locationId: string;
  quantity: number;
  unitCost?: number;
  grossUnitCost?: number;
  lotCode?: string;
  expiresAt?: string;
  serialNumbers?: string[];
  reason?: string;
}

export type StockExitType = 'merma' | 'danado' | 'consumo_interno' | 'ajuste';

export interface RecordStockExit extends CommandBase {
  productId: string;
  locationId: string;
  quantity: number;
  exitType: StockExitType;
  serialNumbers?: string[];
  reason?: string;
}

export type StockEntryOrExitResult = Pick<StockMovementResult, 'balance' | 'movement'>;
