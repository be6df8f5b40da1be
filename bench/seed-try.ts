import { rmSync } from 'node:fs';
import { createSqliteCoreAdapters } from '../src/core/adapters/sqlite/adapters';
import { tradeForYears } from './history';

const scale = Number(process.argv[2]);
const path = `/tmp/bench/try-${scale}.db`;
for (const e of ['', '-wal', '-shm']) rmSync(path + e, { force: true });
const adapters = createSqliteCoreAdapters({ dbPath: path });
adapters.db.pragma('synchronous = OFF');
adapters.db.pragma('cache_size = -1000000');
const t = performance.now();
await tradeForYears(adapters, 50_000 * scale, 500_000 * scale);
console.log('seconds', (performance.now() - t) / 1000);
adapters.db.close();
