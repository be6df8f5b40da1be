import type { WorkbookRow, WorkbookSheet } from './workbook';

/** What the thread that writes workbooks is told, one after the other: a sheet, its rows, and at last to write. */
export type WorkbookPart = { sheet: Omit<WorkbookSheet, 'filas'> } | { rows: readonly WorkbookRow[] } | 'write';

export type WorkbookAnswer = { file: Uint8Array<ArrayBuffer> } | { failed: string };
