import { execFile, spawn } from 'node:child_process';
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
