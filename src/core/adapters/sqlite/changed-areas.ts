import { AREAS, type Area, type AreaVersions } from '../../types/areas';

/**
 * Which areas the committed transactions touched, by the events that they logged: those of this terminal and those
 * that came from others. What is rolled back was never touched. Versions only grow, so whoever misses one message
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
    // Other terminals may run a later version and log what no screen of this one shows.
    const areas = AREAS.filter((area) => this.touched.has(area));
    this.touched.clear();
    if (areas.length > 0) this.raise(areas);
  }

  rolledBack() {
    this.touched.clear();
  }

  /** For a change of which no event tells. */
  raise(areas: readonly Area[]) {
    const raised = areas.map((area) => [area, (this.versions[area] ?? 0) + 1]);
    this.versions = { ...this.versions, ...Object.fromEntries(raised) };
    this.changed();
  }
}
