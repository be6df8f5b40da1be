import { afterEach, expect, it, vi } from 'vitest';
import { packAnswer } from './packed-answer';
import { connectToHost } from './page-side';

afterEach(() => vi.unstubAllGlobals());

it.each([
  ['nothing', null],
  ['a record', { total: 3, rows: [1, 2] }],
  ['a short list', ['Año\nnuevo']],
  ['a list of several lines', Array.from({ length: 2001 }, (_, index) => ({ index, note: 'Año\nnuevo' }))],
])('the page reads %s as it was packed', async (what, answer) => {
  const bytes = Buffer.from(await packAnswer(answer));
  const headers = { 'content-type': 'application/gzip' };
  vi.stubGlobal('fetch', async () => new Response(bytes, { headers }));
  expect(await connectToHost(false, `push ${what}`).request('core:any')).toEqual(answer);
});
