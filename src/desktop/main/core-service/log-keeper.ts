import { Worker } from 'node:worker_threads';
import { logCarrier } from '../../../core/adapters/sqlite/adapters';
import type { CoreServiceOptions } from './core-service';

/**
 * All that the till writes lies in a log first. SQLite carries it over within the sale that fills the log: a thousand
 * pages, all over a large file. A thread that does so every few seconds spares the queue that wait. Answers how to end
 * it, and what is left is carried over then: people copy the file of a closed terminal, and not the log beside it.
 */
export function keepLogShort({
  dbPath,
  readerThread,
}: Pick<CoreServiceOptions, 'dbPath' | 'readerThread'>): () => void {
  if (!readerThread) return () => {};
  const thread = new Worker(readerThread, { workerData: dbPath });
  // The till itself goes on carrying it over, only later.
  thread.once('error', (error) => console.error('[CoreService] registro sin trasladar:', error));
  return () => {
    void thread.terminate();
    logCarrier(dbPath)();
  };
}
