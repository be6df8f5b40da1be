import { parentPort, workerData } from 'node:worker_threads';
import { openForReading } from '../../core/adapters/sqlite/adapters';
import { sqliteCoreContext } from '../../core/adapters/sqlite/context';
import { DomainError } from '../../core/domain/domain-error';
import { readHeavily, type ThreadResult, type ThreadTask } from './core-service/heavy-reads';

/* One heavy read on a connection of its own; the thread ends with it and gives its memory back. */

async function resultOf(task: ThreadTask): Promise<ThreadResult> {
  const sqlite = openForReading(task.dbPath);
  try {
    return { answer: await readHeavily(sqliteCoreContext(sqlite), task) };
  } catch (error) {
    if (!(error instanceof DomainError)) throw error;
    return { message: error.message, code: error.code };
  } finally {
    sqlite.db.close();
  }
}

parentPort?.postMessage(await resultOf(workerData));
