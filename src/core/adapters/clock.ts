import type { Clock } from '../types/ports';

/** What a PC corrects by itself. Somebody who sets it back by more has found that it was wrong. */
const SMALL_CORRECTION_MS = 5 * 60_000;

/**
 * The terminal's clock: a PC that corrects its time by a little must not reorder what happened. One that ran a day ahead
 * and was put right is followed, or every sale until the next start would bear tomorrow's date. One per process.
 */
export class SystemClock implements Clock {
  private last = 0;

  nowISO() {
    const now = Date.now();
    const wasPutRight = now < this.last - SMALL_CORRECTION_MS;
    this.last = wasPutRight ? now : Math.max(now, this.last + 1);
    return new Date(this.last).toISOString();
  }
}
