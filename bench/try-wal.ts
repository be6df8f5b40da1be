import { copyFileSync, rmSync } from 'node:fs';
import { createSqliteCoreAdapters } from '../src/core/adapters/sqlite/adapters';
import { connectionOn, tillWork } from './till-work';
const [scale = '', ...pragmas] = process.argv.slice(2);
const q = (x: number[], p: number) => [...x].sort((a, b) => a - b)[Math.floor(x.length * p)]?.toFixed(1);
for (const pragma of pragmas) {
  const dbPath = `/tmp/bench/copy-wal.db`;
  for (const e of ['', '-wal', '-shm']) rmSync(dbPath + e, { force: true });
  copyFileSync(`/tmp/bench/try-${scale}.db`, dbPath);
  const shop = connectionOn(createSqliteCoreAdapters({ dbPath }));
  for (const p of pragma.split(';')) if (p) shop.adapters.db.pragma(p);
  const work = await tillWork(shop);
  for (const task of ['sale of 1 line', 'sale of 10 lines', 'sale of 50 lines']) {
    const times: number[] = [];
    for (let i = 0; i < 150; i++) { const steps = await work[task]!(); const t = performance.now(); for (const s of steps) await s(shop); times.push(performance.now() - t); }
    console.log(pragma.padEnd(50), task.padEnd(20), 'min', q(times, 0), 'med', q(times, 0.5), 'p95', q(times, 0.95), 'max', q(times, 0.9999));
  }
  shop.adapters.db.close();
}
for (const e of ['', '-wal', '-shm']) rmSync('/tmp/bench/copy-wal.db' + e, { force: true });
