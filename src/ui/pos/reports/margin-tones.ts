export type MarginTone = 'ok' | 'warn' | 'danger';

/** What a margin in percent of the sales means to a shop. */
export function marginTone(percent: number): MarginTone {
  if (percent < 20) return 'danger';
  return percent < 30 ? 'warn' : 'ok';
}
