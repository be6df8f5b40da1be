import type { MarkdownStep } from '../../../../core/types/tenant-config';

/** A step as its fields hold it; an emptied field gives an empty text. */
export type LadderRow = { [Field in keyof MarkdownStep]: number | '' };

/** The host refuses a step without its figures, and with it the whole ladder. */
export const isWholeStep = (row: LadderRow): row is MarkdownStep => row.desdeDias !== '' && row.pct !== '';

/** Where a shop goes on below its last step: a day less, ten percent more. */
export const nextStep = (last?: LadderRow): LadderRow => ({
  desdeDias: Math.max(0, Number(last?.desdeDias ?? 0) - 1),
  pct: Math.min(95, Number(last?.pct ?? 0) + 10),
});
