import type { Clock } from '../../types/ports';

/** The terminal's clock: a shop PC whose time is set back must not reorder what happened. One per process. */
export class SystemClock implements Clock {
  private last = 0;

  nowISO() {
    this.last = Math.max(Date.now(), this.last + 1);
    return new Date(this.last).toISOString();
  }
}
