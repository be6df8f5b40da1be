import { type ChildProcess, spawn } from 'node:child_process';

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
  const before = process.env.DISPLAY;
  process.env.DISPLAY = `:${number}`;
  const started: ChildProcess[] = [spawn('openbox', { stdio: 'ignore' }), server];
  return () => {
    for (const child of started) child.kill();
    if (before === undefined) delete process.env.DISPLAY;
    else process.env.DISPLAY = before;
  };
}
