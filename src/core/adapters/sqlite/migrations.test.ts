import DatabaseFile from 'better-sqlite3';
import { expect, it } from 'vitest';
import { migrate } from './migrations';
import { createTables } from './schema';

it('an update runs each of its steps once on a file, and none if one fails', () => {
  const db = new DatabaseFile(':memory:');
  createTables(db);
  const taken = () => db.prepare('SELECT gtin FROM master_products').pluck().all();
  const step = (number: number) =>
    [number, () => db.exec(`INSERT INTO master_products (gtin, name) VALUES ('${number}', '')`)] as const;
  const failing = () => {
    throw new Error('disk full');
  };
  migrate(db, [step(1)]);
  migrate(db, [step(1), step(2)]);
  expect(taken()).toEqual(['1', '2']);
  expect(() => migrate(db, [step(1), step(2), step(3), [4, failing]])).toThrow('disk full');
  expect(taken()).toEqual(['1', '2']);
  migrate(db, [step(1), step(2), step(3), step(4)]);
  expect(taken()).toEqual(['1', '2', '3', '4']);
});
