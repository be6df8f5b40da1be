const REMEMBERED = 20_000;

/**
 * Which products' stock was written lately. A till that holds the stock of 50,000 products asks after each sale only
 * for those few.
 */
export class StockChanges {
  private written: string[] = [];
  /** Writes that are no longer remembered. */
  private forgotten = 0;

  note(productId: string) {
    this.written.push(productId);
    if (this.written.length <= 2 * REMEMBERED) return;
    this.forgotten += REMEMBERED;
    this.written = this.written.slice(REMEMBERED);
  }

  since(revision?: number | null): { revision: number; productIds?: string[] } {
    const now = { revision: this.forgotten + this.written.length };
    if (revision == null || revision < this.forgotten || revision > now.revision) return now;
    return { ...now, productIds: [...new Set(this.written.slice(revision - this.forgotten))] };
  }
}
