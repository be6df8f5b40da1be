/** The server's queue of events is split so that each record's events go to one projection worker, in their order. */
export const PROJECTION_PARTITION_COUNT = 64;

/** The partition of a record's events. The server's database computes the same number. */
export function partitionKeyFor(aggregateId: string) {
  let hash = 5381;
  for (let at = 0; at < aggregateId.length; at++) hash = ((hash << 5) + hash + aggregateId.charCodeAt(at)) >>> 0;
  return hash % PROJECTION_PARTITION_COUNT;
}

/** The partitions of one of several workers; undefined: all, since it works alone. */
export function partitionsForWorker(
  workerIndex: number,
  workerCount: number,
  partitionCount = PROJECTION_PARTITION_COUNT,
): number[] | undefined {
  if (workerCount <= 1) return undefined;
  return Array.from({ length: partitionCount }, (_, partition) => partition).filter(
    (partition) => partition % workerCount === workerIndex,
  );
}
