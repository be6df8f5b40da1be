import { parentPort, workerData } from 'node:worker_threads';
import { logCarrier } from '../../core/adapters/sqlite/adapters';
import { resultOf, type ThreadTask } from './core-service/heavy-reads';
import type { LogTask } from './core-service/log-keeper';

/*
 * Work beside the till, on a connection of its own. The thread of a heavy read waits for its one question, ends with it
 * and gives its memory back.
 */

const CARRY_LOG_EVERY_MS = 5000;

const logTask: LogTask | null = workerData;
if (logTask) setInterval(logCarrier(logTask.dbPath), CARRY_LOG_EVERY_MS);
else parentPort?.once('message', async (task: ThreadTask) => parentPort?.postMessage(await resultOf(task)));
