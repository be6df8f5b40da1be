import { copyFileSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { aProduct } from '../../../core/testing/records';
import { CoreService } from './core-service';

let folder: string;
let dbPath: string;
beforeEach(() => {
  for (const method of ['log', 'error'] as const) vi.spyOn(console, method).mockReturnValue();
  folder = mkdtempSync(join(tmpdir(), 'log-keeper-'));
  dbPath = join(folder, 'shop.db');
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

async function openTerminal() {
  const readerThread = new URL('data:text/javascript,setInterval(() => {}, 1000)');
  const service = new CoreService({ dbPath, emit: () => {}, defaultBackendUrl: '', readerThread });
  await service.initialize();
  return service;
}

it('the database of a closed terminal can be copied and put back without its log', async () => {
  const yesterday = join(folder, 'yesterday');
  /** Opens the terminal, saves these products and closes it. Answers all products that it has. */
  const work = async (...products: string[]) => {
    const service = await openTerminal();
    const { readModelStore } = service.requireContext();
    for (const name of products) await readModelStore.saveProduct(aProduct(name));
    expect(service.sqlite?.db.pragma('integrity_check', { simple: true })).toBe('ok');
    const known = await readModelStore.listProducts(aProduct('').tenantId);
    await service.close();
    return known.map(({ productId }) => productId).sort();
  };

  expect(await work('arroz')).toEqual(['arroz']);
  copyFileSync(dbPath, yesterday);
  const goods = Array.from({ length: 300 }, (_, index) => `leche ${index}`);
  expect(await work(...goods)).toHaveLength(301);
  copyFileSync(yesterday, dbPath);
  expect(await work()).toEqual(['arroz']);
  expect(readdirSync(folder).filter((name) => name.startsWith('shop.db'))).toEqual(['shop.db']);
});

it('a terminal can be closed although its disk has failed', async () => {
  const service = await openTerminal();
  rmSync(folder, { recursive: true });
  await service.close();
});
