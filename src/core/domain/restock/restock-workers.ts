import type { RestockControlInput, RestockControlWorkerRow } from '../../types/restock-control';
import type { RestockMinutes, ShopFloorChange } from '../../types/store-restock';
import { roundTo } from '../rounding';
import { emptySince, needSince } from './store-restock';

const MINUTE_MS = 60_000;

interface Worker {
  row: RestockControlWorkerRow;
  /** Days on which they said "Lo llevo". */
  days: Set<string>;
  /** Minutes until they took each product, and until it was on the shelf. */
  starting: number[];
  finishing: number[];
}

/** What each person did for the shop floor, gathered claim by claim and shift by shift. */
export class RestockWorkers {
  private readonly workers = new Map<string, Worker>();

  constructor(private readonly limits: RestockMinutes) {}

  /** `changes` and `level` are those of the product on the shelf when the worker said "Lo llevo". */
  countClaim(
    { claimedBy, claimedAt, closedAt, status, quantity }: RestockControlInput['claims'][number],
    day: string,
    changes: readonly ShopFloorChange[],
    level: number,
    reorderPoint?: number,
  ) {
    const worker = this.worker(claimedBy);
    const { row } = worker;
    worker.days.add(day);
    if (status === 'released') row.soltadas += 1;
    if (status !== 'done') return;
    row.repuso += 1;
    row.unidades += quantity;

    const claimed = Date.parse(claimedAt);
    if (closedAt) worker.finishing.push((Date.parse(closedAt) - claimed) / MINUTE_MS);
    const needed = needSince(changes, level, reorderPoint);
    if (!needed) return;
    const waited = (claimed - Date.parse(needed)) / MINUTE_MS;
    worker.starting.push(waited);
    const empty = emptySince(changes, level);
    const emptyFor = empty ? (claimed - Date.parse(empty)) / MINUTE_MS : 0;
    if (waited > this.limits.normalMinutes || emptyFor > this.limits.outOfStockMinutes) row.atrasadas += 1;
  }

  /**
   * A sale had to take its goods from the warehouse, because nobody had refilled the shelf. It counts for everybody who
   * restocked on that day.
   */
  countUnmarked(day: string) {
    for (const { row, days } of this.workers.values()) if (days.has(day)) row.sinMarcar += 1;
  }

  countClose(workerId: string, leftUndone: boolean) {
    const { row } = this.worker(workerId);
    row.cierres += 1;
    if (leftUndone) row.cierresSinReponer += 1;
  }

  rows(): RestockControlWorkerRow[] {
    return [...this.workers.values()]
      .map(({ row, starting, finishing }) => ({
        ...row,
        unidades: roundTo(row.unidades, 1),
        ...(starting.length > 0 && { empezarPromMin: average(starting), empezarPeorMin: worst(starting) }),
        ...(finishing.length > 0 && { terminarPromMin: average(finishing), terminarPeorMin: worst(finishing) }),
      }))
      .sort(
        (one, other) =>
          other.repuso - one.repuso ||
          other.cierresSinReponer - one.cierresSinReponer ||
          other.atrasadas - one.atrasadas,
      );
  }

  private worker(workerId: string): Worker {
    const known = this.workers.get(workerId);
    if (known) return known;
    const counters = { repuso: 0, unidades: 0, atrasadas: 0, soltadas: 0, sinMarcar: 0, cierres: 0 };
    const worker: Worker = {
      row: { workerId, ...counters, cierresSinReponer: 0 },
      days: new Set(),
      starting: [],
      finishing: [],
    };
    this.workers.set(workerId, worker);
    return worker;
  }
}

const average = (minutes: readonly number[]) => roundTo(minutes.reduce((sum, one) => sum + one, 0) / minutes.length, 1);

const worst = (minutes: readonly number[]) => roundTo(Math.max(...minutes), 1);
