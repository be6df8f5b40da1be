import { execFile, spawn } from 'node:child_process';
import { setTimeout as wait } from 'node:timers/promises';
import { promisify } from 'node:util';

const run = promisify(execFile);

/** Works whatever window is on the test's display, as keys and mouse would. */
export const desktop = async (...command: string[]) => (await run('xdotool', command)).stdout.trim();

/** A display of this test's own, with a window manager; what starts from here on shows there. */
export async function openDisplay(): Promise<() => void> {
  const server = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1400x900x24'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  });
  const number = await new Promise<string>((resolve, reject) => {
    server.once('error', reject);
    server.once('exit', () => reject(new Error('Xvfb ended at its start.')));
    server.stdio[3]?.once('data', (line) => resolve(String(line).trim()));
  });
  process.env.DISPLAY = `:${number}`;
  const windowManager = spawn('openbox', { stdio: 'ignore' });
  return () => {
    windowManager.kill();
    server.kill();
  };
}

/** The search breaks off when some other window closes under it. */
const findWindow = (name: string): Promise<string> =>
  desktop('search', '--sync', '--onlyvisible', '--name', `^${name}$`).catch((error: Error) => {
    if (error.message.includes('BadWindow')) return findWindow(name);
    throw error;
  });

/** One of the system's dialogs, in front of everything else and worked no sooner than a person could. */
export async function dialogNamed(name: string): Promise<string> {
  const dialog = await findWindow(name);
  await desktop('windowactivate', '--sync', dialog);
  await wait(500); // it reads folders or printers before it takes keys
  return dialog;
}

/** Saves under that path in the system's dialog, and waits for what tells that the program has its file. */
export async function saveAs<Answer>(path: string, saved: Promise<Answer>): Promise<Answer> {
  const dialog = await dialogNamed('(Save File|Guardar archivo)');
  await desktop('key', 'ctrl+a');
  await desktop('type', path);
  const [, width, height] = /Geometry: (\d+)x(\d+)/.exec(await desktop('getwindowgeometry', dialog)) ?? [];
  const button = [`${Number(width) - 50}`, `${Number(height) - 28}`];
  // A click on "Save" that comes while the dialog looks the name up is lost.
  const save = setInterval(
    () => desktop('mousemove', '--window', dialog, ...button, 'click', '1').catch(() => undefined),
    700,
  );
  return saved.finally(() => clearInterval(save));
}

/** Of a PDF's first page, in points of 1/72 inch. */
export function pageSize(pdf: Buffer) {
  const [, width, height] = /\/MediaBox \[0 0 ([\d.]+) ([\d.]+)\]/.exec(pdf.toString('latin1')) ?? [];
  return { width: Math.round(Number(width)), height: Math.round(Number(height)) };
}
