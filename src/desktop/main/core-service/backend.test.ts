import { once } from 'node:events';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { askBackend, contentOf } from './backend';

/** A server that leaves each answer to the test, which can send it piece by piece. */
const server = createServer((_, response) => server.emit('answering', response));

beforeEach(async () => {
  await once(server.listen(0, '127.0.0.1'), 'listening');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(async () => {
  vi.useRealTimers();
  server.closeAllConnections();
  await once(server.close(), 'close');
});

async function ask(body?: unknown) {
  const answering = once(server, 'answering') as Promise<[ServerResponse]>;
  const baseUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const content = askBackend({ baseUrl, token: '' }, '/v1', { method: 'POST', body }).then(contentOf);
  const outcome = vi.fn();
  content.then(outcome, ({ message }: Error) => outcome(message));
  const [response] = await answering;
  return { response, outcome };
}

it.each([
  ['nothing', undefined, ''],
  ['half an answer', undefined, '{"events": ['],
  ['nothing, after sending a long list that may take ten seconds more', 'x'.repeat(20_000), ''],
])('a request that gets %s is given up after half a minute', async (_, body, part) => {
  const { response, outcome } = await ask(body);
  if (part) response.write(part);
  await pause(50); // on the line
  await vi.advanceTimersByTimeAsync(body ? 39_000 : 29_000);
  expect(outcome).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(2000);
  await expect.poll(() => outcome.mock.calls).toEqual([['El servidor no responde.']]);
});

it('a slow answer arrives complete, however long it takes', async () => {
  const { response, outcome } = await ask();
  response.write('[0');
  for (let second = 10; second <= 100; second += 10) {
    response.write(`, ${second}`);
    await pause(5); // on the line
    await vi.advanceTimersByTimeAsync(10_000);
  }
  response.end(']');
  await expect.poll(() => outcome.mock.calls).toEqual([[[0, 10, 20, 30, 40, 50, 60, 70, 80, 90, 100]]]);
});

it('cuts off an answer that never ends', async () => {
  const part = new Uint8Array(64 * 1024 * 1024).fill(32);
  const cancel = vi.fn();
  const endless = new ReadableStream<Uint8Array>({ pull: (line) => line.enqueue(part), cancel });
  const answer = await askBackend({ baseUrl: '', token: '' }, '/v1', { fetchImpl: async () => new Response(endless) });
  await expect(contentOf(answer)).rejects.toThrow('no termina');
  expect(cancel).toHaveBeenCalled();
});
