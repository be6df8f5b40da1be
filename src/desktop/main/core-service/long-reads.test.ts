import { expect, it } from 'vitest';
import { inTurn } from './long-reads';

const settled = () => new Promise((resolve) => setTimeout(resolve));

it('long reads run one at a time, the newest first, and a new question of a screen ends its earlier one', async () => {
  const begun: string[] = [];
  const ended = new Map<string, () => void>();
  const turn = inTurn();
  const ask = (what: string, asker?: string) =>
    turn(asker, (givenUp) => {
      begun.push(what);
      return new Promise<string>((resolve, reject) => {
        ended.set(what, () => resolve(what));
        givenUp.addEventListener('abort', () => reject(new Error('Its thread ended.')));
      });
    }).catch((error: Error) => error.message);

  const tenYears = ask('ten years', 'profits');
  const notices = ask('notices');
  const papers = ask('papers', 'papers');
  const lastYear = ask('last year', 'profits');
  const month = ask('month', 'profits');
  expect(await tenYears).toBe('Se pidió otra consulta.');
  expect(await lastYear).toBe('Se pidió otra consulta.');
  for (const what of ['month', 'papers', 'notices']) {
    await settled();
    ended.get(what)?.();
  }
  expect(await Promise.all([month, papers, notices])).toEqual(['month', 'papers', 'notices']);
  expect(begun).toEqual(['ten years', 'month', 'papers', 'notices']);
});
