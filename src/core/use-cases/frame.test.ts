import { beforeEach, expect, test } from 'vitest';
import { createTestShop, type TestShop } from '../testing/shop';
import { type Command, runCommand } from './frame';

let shop: TestShop;
let runs: number;
beforeEach(async () => {
  shop = await createTestShop();
  runs = 0;
});

/** A command that tells how often it took effect. */
const send = (request: object = {}, sender: Partial<Command> = {}) => {
  const command = { ...shop.as('cashier'), operationId: 'op', ...request, ...sender };
  return runCommand(shop, 'test.run', command, async () => ({ runs: ++runs, ...request }));
};

test('a command that is sent again takes effect once and gives the first answer', async () => {
  const first = await send({ amount: 5, note: 'caja', reference: undefined });
  expect(await send({ note: 'caja', amount: 5 }, { requestSchemaVersion: undefined })).toEqual({
    runs: 1,
    amount: 5,
    note: 'caja',
  });
  expect(first.runs).toBe(1);
  // From another till, with another operation id or without one, it is a new command.
  expect((await send({ amount: 5 }, { terminalId: 'till-2' })).runs).toBe(2);
  expect((await send({ amount: 5 }, { operationId: 'op-2' })).runs).toBe(3);
  expect([await send({}, { operationId: '' }), await send({}, { operationId: undefined })]).toEqual([
    { runs: 4 },
    { runs: 5 },
  ]);
});

test.each([
  [{ amount: 6 }, {}, 'otro contenido'],
  [{ amount: 6 }, { requestSchemaVersion: '2' }, 'otra versión del contrato'],
])('the same id with %j and %j is refused', async (request, sender, what) => {
  await send({ amount: 5 }, { requestSchemaVersion: ' ' });
  await expect(send(request, sender)).rejects.toMatchObject({
    message: `Conflicto de idempotencia: el mismo operationId llegó con ${what}.`,
    code: 'operation_id_conflict',
  });
  expect(runs).toBe(1);
});

test('a command that failed may be tried again, also with other content', async () => {
  const command = { ...shop.as('cashier'), operationId: 'op' };
  const failing = runCommand(shop, 'test.run', command, async () => {
    throw new Error('no paper');
  });
  await expect(failing).rejects.toThrow('no paper');
  expect(await send({ amount: 5 })).toEqual({ runs: 1, amount: 5 });
});
