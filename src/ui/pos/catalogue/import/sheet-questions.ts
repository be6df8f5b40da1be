import type { ExistingProduct, ImportPlan, PlanContext, PlannedRow } from '../../../../core/types/product-import';

/** What the window asks of the thread that holds the spreadsheet; one question at a time. */
export type SheetQuestion =
  | { ask: 'read'; file: Blob }
  /** The catalogue comes in parts, by SKU. */
  | { ask: 'know'; products: readonly (readonly [sku: string, ExistingProduct])[]; first: boolean }
  | { ask: 'plan'; context: Omit<PlanContext, 'existingBySku'> }
  | { ask: 'write'; name: string; rows: readonly (readonly (string | number)[])[] };

export type SheetAnswer =
  /** The sheet is named where it isn't the first. */
  | { is: 'read'; rows: number; sheetName?: string; otherSheets: string[] }
  | { is: 'known' }
  /** Some of a plan's rows; more follow, and at last the rest of the plan. */
  | { is: 'rows'; rows: PlannedRow[] }
  | { is: 'planned'; plan: Omit<ImportPlan, 'rows'> }
  | { is: 'written'; file: Uint8Array<ArrayBuffer> }
  | { is: 'failed'; text: string };
