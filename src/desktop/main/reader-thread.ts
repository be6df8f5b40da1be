import { parentPort, workerData } from 'node:worker_threads';
import { logCarrier, openForReading, type SqliteCoreAdapters } from '../../core/adapters/sqlite/adapters';
import { sqliteCoreContext } from '../../core/adapters/sqlite/context';
import { DomainError } from '../../core/domain/domain-error';
import { failureText } from './core-service/failure-text';
import { readHeavily, type ThreadResult, type ThreadTask } from './core-service/heavy-reads';
import type { LogTask } from './core-service/log-keeper';

/* Work beside the till, on a connection of its own. The thread of a heavy read ends with it and gives its memory back. */

const CARRY_LOG_EVERY_MS = 5000;

/** A failure is told in words: what the database throws loses them on the way out of the thread. */
async function resultOf(task: ThreadTask): Promise<ThreadResult> {
  let sqlite: SqliteCoreAdapters | undefined;
  try {
    sqlite = openForReading(task.dbPath);
    return { answer: await readHeavily(sqliteCoreContext(sqlite), task) };
  } catch (error) {
    if (error instanceof DomainError) return { message: error.message, code: error.code };
    console.error('[CoreService] consulta fallida:', task.read, error);
    return { message: failureText(error) };
  } finally {
    sqlite?.db.close();
  }
}

const task: ThreadTask | LogTask = workerData;
if ('keepsLog' in task) setInterval(logCarrier(task.dbPath), CARRY_LOG_EVERY_MS);
else parentPort?.postMessage(await resultOf(task));
