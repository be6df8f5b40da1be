import type { ChangedProducts } from '../../types/read-model-store';

const REMEMBERED = 20_000;

/**
 * Which products were written lately. A till that holds 50,000 of them, or their stock, asks after each sale only for
 * the few that changed.
 */
export class RecentChanges {
  private written: string[] = [];
  /** Writes that are no longer remembered. */
  private forgotten = 0;

  note(productId: string) {
    this.written.push(productId);
    if (this.written.length <= 2 * REMEMBERED) return;
    this.forgotten += REMEMBERED;
    this.written = this.written.slice(REMEMBERED);
  }

  /** For a change that may have touched any product. */
  forgetAll() {
    this.forgotten += this.written.length + 1;
    this.written = [];
  }

  since(revision?: number | null): ChangedProducts {
    const now = { revision: this.forgotten + this.written.length };
    if (revision == null || revision < this.forgotten || revision > now.revision) return now;
    return { ...now, productIds: [...new Set(this.written.slice(revision - this.forgotten))] };
  }
}
