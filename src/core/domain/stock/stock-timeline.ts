import type { StockChange } from '../../types/store-restock';
import { roundQuantity } from '../rounding';

/** The stock of a place over time: each level lasts from its moment until the next one. */
export type StockTimeline = readonly { from: number; level: number }[];

/** A stretch of time, in milliseconds. */
export interface Span {
  from: number;
  to: number;
}

/** Works back from what is there now. The changes are one product's, oldest first. */
export function stockTimeline(levelNow: number, changes: readonly StockChange[]): StockTimeline {
  let level = roundQuantity(levelNow - changes.reduce((sum, { delta }) => sum + delta, 0));
  const steps = [{ from: Number.NEGATIVE_INFINITY, level }];
  for (const { at, delta } of changes) {
    level = roundQuantity(level + delta);
    steps.push({ from: Date.parse(at), level });
  }
  return steps;
}

/**
 * The index of the first item that fulfils a condition, in a list where all items after it fulfil it too. If none does,
 * the list's length.
 */
export function beginningOf<Item>(ordered: readonly Item[], holds: (item: Item) => boolean) {
  let from = 0;
  let to = ordered.length;
  while (from < to) {
    const middle = Math.floor((from + to) / 2);
    const item = ordered[middle];
    if (item === undefined || holds(item)) to = middle;
    else from = middle + 1;
  }
  return from;
}

export const levelAt = (timeline: StockTimeline, at: number) =>
  timeline[beginningOf(timeline, ({ from }) => from > at) - 1]?.level ?? 0;

/** The parts of a span during which the level matched. */
export function spansWhere(timeline: StockTimeline, within: Span, matches: (level: number) => boolean): Span[] {
  const spans: Span[] = [];
  for (const [index, step] of timeline.entries()) {
    const from = Math.max(within.from, step.from);
    const to = Math.min(within.to, timeline[index + 1]?.from ?? Number.POSITIVE_INFINITY);
    if (to <= from || !matches(step.level)) continue;
    const last = spans.at(-1);
    if (last?.to === from) last.to = to;
    else spans.push({ from, to });
  }
  return spans;
}

const MINUTE_MS = 60_000;

export const minutesOf = ({ from, to }: Span) => Math.max(0, to - from) / MINUTE_MS;

export const overlap = (one: Span, other: Span): Span => ({
  from: Math.max(one.from, other.from),
  to: Math.min(one.to, other.to),
});

/** The minutes that two lists of spans have in common. The spans of one list don't overlap. */
export const sharedMinutes = (spans: readonly Span[], windows: readonly Span[]) =>
  spans.reduce(
    (sum, span) => sum + windows.reduce((shared, window) => shared + minutesOf(overlap(span, window)), 0),
    0,
  );
