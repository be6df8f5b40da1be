import { parentPort, workerData } from 'node:worker_threads';
import { logCarrier } from '../../core/adapters/sqlite/adapters';
import { resultOf, type ThreadTask } from './core-service/heavy-reads';

/*
 * Work beside the till, on a connection of its own. The thread of a heavy read waits for its one question, ends with it
 * and gives its memory back; the one that is started with a file keeps that file's log short as long as the till runs.
 */

const CARRY_LOG_EVERY_MS = 5000;

const dbPath: string | null = workerData;
if (dbPath) setInterval(logCarrier(dbPath), CARRY_LOG_EVERY_MS);
else parentPort?.once('message', async (task: ThreadTask) => parentPort?.postMessage(await resultOf(task)));
