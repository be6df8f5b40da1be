import D from 'better-sqlite3';
import { createSqliteCoreAdapters } from '../src/core/adapters/sqlite/adapters';
const dbPath = process.argv[2] ?? '';
const proto = D.prototype as unknown as { exec(sql: string): unknown };
const exec = proto.exec;
let log: [number, string][] = [];
proto.exec = function (this: unknown, sql: string) { const t = performance.now(); try { return exec.call(this, sql); } finally { log.push([performance.now() - t, sql.slice(0, 90).replace(/\s+/g, ' ')]); } };
for (let i = 0; i < 3; i++) {
  log = [];
  const t = performance.now();
  const a = createSqliteCoreAdapters({ dbPath });
  console.log('open', (performance.now() - t).toFixed(1), 'exec sum', log.reduce((s, [ms]) => s + ms, 0).toFixed(1));
  for (const [ms, sql] of log.sort((x, y) => y[0] - x[0]).slice(0, 8)) console.log('   ', ms.toFixed(1), sql);
  a.db.close();
}
