import { afterEach, expect, it, vi } from 'vitest';
import { packAnswer } from './packed-answer';
import { connectToHost, PIECES } from './page-side';

afterEach(() => vi.unstubAllGlobals());

const manyRows = Array.from({ length: 2001 }, (_, index) => ({ index, note: 'Ñandú\n' }));

it.each([
  ['nothing', null],
  ['a record', { total: 3, rows: [1, 2] }],
  ['a short list', ['Ñandú\n']],
  ['a list in several pieces', manyRows],
  ['a report with long lists', { total: 2, rows: manyRows, others: [1], more: manyRows }],
])('the page reads %s as it was packed', async (what, answer) => {
  const pieces = await packAnswer(answer);
  const headers = { [PIECES]: pieces.map(({ length }) => length).join() };
  vi.stubGlobal('fetch', async () => new Response(Buffer.concat(pieces), { headers }));
  expect(await connectToHost(false, `push ${what}`, PIECES).request('core:any')).toEqual(answer);
});
