import type { IdGenerator } from '../types/ports';

/** Ids that sort by time and need no server: base-36 milliseconds, a hyphen, chance. */
export class SimpleIdGenerator implements IdGenerator {
  nextId() {
    return `${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 10)}`;
  }
}
