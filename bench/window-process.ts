import { spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import { startTerminal } from '../e2e/support/terminal';
import { fileIn } from './kept-shop';
import { type Opening, SCREENS, type Screen } from './screen-openings';
import { openWindow, VIEWS, type View } from './window-work';

/* A terminal in a process of its own, as `npm start` makes it, that does on demand what is to be timed. */

/** Marks the answers among all that a terminal says. */
const ANSWER = '@bench ';

/** The terminal's side: answers when it takes scans, when it finds products, and then each question with a number. */
export async function serveWindow(dataDir: string) {
  const { page, close } = await startTerminal({ dataDir });
  const answer = (result: number | Opening) => console.log(ANSWER + JSON.stringify(result));
  const search = page.getByLabel('Buscar producto');
  await search.waitFor();
  answer(0); // what is typed now counts, though the window still reads the catalogue
  await search.fill('a');
  await page.locator('.kres').first().waitFor();
  answer(0);
  await search.fill('');

  const window = await openWindow(page, fileIn(dataDir));
  for await (const question of createInterface({ input: process.stdin })) {
    const view = VIEWS.find((name) => name === question);
    const screen = SCREENS.find((name) => name === question);
    if (view) answer(await window.time(view));
    else if (screen) answer(await window.open(screen));
    else {
      await window.workADay();
      answer(process.memoryUsage.rss() / 1e6);
    }
  }
  await close();
}

/** Starts a terminal on a shop's folder and tells how long it took until it took a scan, and until it found a product. */
export async function startWindow(dataDir: string) {
  const begin = performance.now();
  const terminal = spawn('npm', ['run', '--silent', 'bench', '--', 'window', dataDir], {
    stdio: ['pipe', 'pipe', 'inherit'],
    shell: process.platform === 'win32',
  });
  const ended = new Promise<never>((_, reject) => {
    terminal.once('exit', () => reject(new Error('The terminal ended.')));
  });
  ended.catch(() => undefined);
  const lines = createInterface({ input: terminal.stdout })[Symbol.asyncIterator]();
  async function answer<Result>(): Promise<Result> {
    for (;;) {
      const { value = '', done } = await lines.next();
      if (done) return ended;
      if (value.startsWith(ANSWER)) return JSON.parse(value.slice(ANSWER.length));
    }
  }

  function ask<Result = number>(question: string) {
    terminal.stdin.write(`${question}\n`);
    return answer<Result>();
  }

  const sinceStart = async () => {
    await answer();
    return performance.now() - begin;
  };
  return {
    start: { takesScans: await sinceStart(), findsProducts: await sinceStart() },
    time: (view: View) => ask(view),
    open: (screen: Screen) => ask<Opening>(screen),
    /** In MB. */
    memoryAfterADay: () => ask('day'),
    async close() {
      terminal.stdin.end();
      await ended.catch(() => undefined);
    },
  };
}
