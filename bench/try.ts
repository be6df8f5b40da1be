import { copyFileSync, rmSync } from 'node:fs';
import { createSqliteCoreAdapters } from '../src/core/adapters/sqlite/adapters';
import { bareWriter } from './bare-writes';
import { connectionOn, tillWork } from './till-work';

const shops = [];
for (const scale of process.argv.slice(2)) {
  const dbPath = `/tmp/bench/copy-${scale}.db`;
  for (const e of ['', '-wal', '-shm']) rmSync(dbPath + e, { force: true });
  copyFileSync(`/tmp/bench/try-${scale}.db`, dbPath);
  const shop = connectionOn(createSqliteCoreAdapters({ dbPath }));
  shops.push({ scale, shop, work: await tillWork(shop), bare: bareWriter(dbPath), dbPath });
}
const median = (x: number[]) => x.sort((a, b) => a - b)[x.length >> 1] ?? 0;
for (const task of Object.keys(shops[0]!.work).filter((t) => t.includes(process.env.ONLY ?? ''))) {
  const times = shops.map(() => [[], []] as [number[], number[]]);
  for (let round = 0; round < Number(process.env.ROUNDS ?? 40); round++)
    for (const [index, { shop, work, bare }] of shops.entries()) {
      const steps = await work[task]!();
      const t = performance.now();
      for (const step of steps) await step(shop);
      times[index]![0].push(performance.now() - t);
      times[index]![1].push(await bare.time(await work[task]!()));
    }
  console.log(
    task.padEnd(28),
    ...times.map(
      ([c, b]) => `${median(c).toFixed(2)} / ${median(b).toFixed(2)} = ${(median(c) / median(b)).toFixed(1)}   `,
    ),
  );
}
for (const s of shops) for (const e of ['', '-wal', '-shm']) rmSync(s.dbPath + e, { force: true });
