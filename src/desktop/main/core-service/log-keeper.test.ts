import { copyFileSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { createSqliteCoreAdapters } from '../../../core/adapters/sqlite/adapters';
import { aProduct } from '../../../core/testing/records';
import { keepLogShort } from './log-keeper';

it('whoever copies the file of a closed terminal, and nothing beside it, has all that it did', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'log-keeper-'));
  const dbPath = join(folder, 'shop.db');
  const { db, readModelStore } = createSqliteCoreAdapters({ dbPath });
  const end = keepLogShort({ dbPath, readerThread: new URL('data:text/javascript,') });
  await readModelStore.saveProduct(aProduct('arroz'));
  end();
  copyFileSync(dbPath, join(folder, 'copy.db'));
  const copy = createSqliteCoreAdapters({ dbPath: join(folder, 'copy.db') });
  expect(await copy.readModelStore.getProductById('arroz')).toEqual(aProduct('arroz'));
  for (const open of [db, copy.db]) open.close();
  rmSync(folder, { recursive: true });
});
