import { copyFileSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createTestShop } from '../../testing/shop';
import { newEvent, record, runCommand } from '../../use-cases/frame';
import { logCarrier, openForReading } from './adapters';

const later = () => new Promise((resolve) => setTimeout(resolve, 5));

async function renaming() {
  const shop = await createTestShop();
  const { transactionManager, readModelStore } = shop;
  const rename = (name: string, fail = false) =>
    runCommand(shop, null, shop.as('admin'), async () => {
      const event = newEvent(shop, shop.as('admin'), {
        aggregateId: 'tienda',
        aggregateType: 'location',
        type: 'LocationUpdated',
        payload: { locationId: 'tienda', code: 'TIENDA', name, type: 'store' },
      });
      await record(shop, [event], () => readModelStore.saveLocation({ ...shop.tienda, name }));
      await later();
      if (fail) throw new Error('power cut');
    });
  const state = async () => ({
    name: (await readModelStore.getLocationById('tienda'))?.name,
    events: (await shop.eventStore.listByAggregate('tienda')).length,
    pending: await shop.adapters.eventStore.countPending('shop'),
  });
  return { shop, transactionManager, rename, state };
}

test('a command that fails leaves no event and no record behind, and the next one can run', async () => {
  const { rename, state } = await renaming();
  const outcomes = await Promise.allSettled([rename('Lost', true), rename('Bodega')]);
  expect(outcomes.map((outcome) => outcome.status)).toEqual(['rejected', 'fulfilled']);
  expect(await state()).toEqual({ name: 'Bodega', events: 1, pending: 1 });
});

test('a command inside another is undone with it', async () => {
  const { transactionManager, rename, state } = await renaming();
  const both = transactionManager.runInTransaction(async () => {
    await rename('Bodega');
    throw new Error('refused');
  });
  await expect(both).rejects.toThrow('refused');
  expect(await state()).toEqual({ name: 'Tienda', events: 0, pending: 0 });
});

test('a second connection moves the log into the file while the till goes on working', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'log-'));
  const dbPath = join(folder, 'core.sqlite');
  const shop = await createTestShop({ dbPath });
  const carry = logCarrier(dbPath);
  await shop.readModelStore.saveLocation({ ...shop.tienda, name: 'Bodega' });
  carry();
  const fileAlone = join(folder, 'copy.sqlite');
  copyFileSync(dbPath, fileAlone);
  await shop.readModelStore.saveLocation({ ...shop.tienda, name: 'Botica' });

  const names = [openForReading(fileAlone), openForReading(dbPath)].map(async ({ db, readModelStore }) => {
    const location = await readModelStore.getLocationById('tienda');
    db.close();
    return location?.name;
  });
  expect(await Promise.all(names)).toEqual(['Bodega', 'Botica']);
  shop.adapters.db.close();
  rmSync(folder, { recursive: true, force: true });
});
