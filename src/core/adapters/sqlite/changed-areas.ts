import { AREAS, type Area, type AreaVersions } from '../../types/areas';

/**
 * Which areas the committed transactions changed, by the events that they logged: those of this terminal and those of
 * others. A transaction that is rolled back changes none. Versions only grow, so a window that misses one message
 * learns the same from the next.
 */
export class ChangedAreas {
  versions: AreaVersions = {};
  /** Called after each commit that touched something. */
  changed: () => void = () => undefined;

  private readonly touched = new Set<string>();

  touch(aggregateType: string) {
    this.touched.add(aggregateType);
  }

  committed() {
    // Events of a later version may be about areas that this one doesn't know.
    const areas = AREAS.filter((area) => this.touched.has(area));
    this.touched.clear();
    if (areas.length > 0) this.raise(areas);
  }

  rolledBack() {
    this.touched.clear();
  }

  /** For a change without an event. */
  raise(areas: readonly Area[]) {
    const raised = areas.map((area) => [area, (this.versions[area] ?? 0) + 1]);
    this.versions = { ...this.versions, ...Object.fromEntries(raised) };
    this.changed();
  }
}
