import { parentPort, workerData } from 'node:worker_threads';
import { logCarrier, openForReading } from '../../core/adapters/sqlite/adapters';
import { sqliteCoreContext } from '../../core/adapters/sqlite/context';
import { DomainError } from '../../core/domain/domain-error';
import { readHeavily, type ThreadResult, type ThreadTask } from './core-service/heavy-reads';
import type { LogTask } from './core-service/log-keeper';

/* Work beside the till, on a connection of its own. The thread of a heavy read ends with it and gives its memory back. */

const CARRY_LOG_EVERY_MS = 5000;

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

const task: ThreadTask | LogTask = workerData;
if ('keepsLog' in task) setInterval(logCarrier(task.dbPath), CARRY_LOG_EVERY_MS);
else parentPort?.postMessage(await resultOf(task));
