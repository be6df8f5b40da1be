/** `npm test`: the whole set-up, then types, style, unit tests and the stories in the real window. */
import { spawn } from 'node:child_process';
import { build } from './build.mjs';
import { findCommand, installPackages } from './machine.mjs';
import { providePostgres } from './postgres.mjs';
import { ROOT, run, setUp } from './setup.mjs';

/** What the stories use beside the browser: a display, a window manager, keys and a printer. */
const STORY_TOOLS = { Xvfb: 'xvfb', openbox: 'openbox', xdotool: 'xdotool', cupsd: 'cups', lp: 'cups-client' };

const CHECKS = [
  ['types of the business rules', 'tsc', '-p', 'tsconfig.domain.json'],
  ['types of the core', 'tsc', '-p', 'tsconfig.core.json'],
  ['types of the host', 'tsc', '-p', 'tsconfig.desktop.json'],
  ['types of the window', 'vue-tsc', '-p', 'tsconfig.ui.json'],
  ['style', 'biome', 'check', '--error-on-warnings'],
];

await run(async () => {
  setUp();
  const missing = Object.keys(STORY_TOOLS).filter((command) => !findCommand(command));
  if (missing.length > 0)
    installPackages(
      'what the stories use',
      missing.map((command) => STORY_TOOLS[command]),
    );
  providePostgres();
  await build();

  const results = await Promise.all(CHECKS.map(([subject, ...command]) => check(subject, command)));
  results.push(await check(null, ['vitest', 'run']));
  process.exit(results.every(Boolean) ? 0 : 1);
});

/** Runs one of the installed tools; a check is heard only when it finds something. */
function check(subject, [tool, ...args]) {
  return new Promise((resolve) => {
    const child = spawn('npx', ['--no-install', tool, ...args], {
      cwd: ROOT,
      stdio: ['ignore', subject ? 'pipe' : 'inherit', subject ? 'pipe' : 'inherit'],
      shell: process.platform === 'win32',
    });
    let output = '';
    for (const stream of [child.stdout, child.stderr]) stream?.on('data', (text) => (output += text));
    child.on('close', (code) => {
      if (subject) console.log(code === 0 ? `✓ ${subject}` : `✗ ${subject}\n${output}`);
      resolve(code === 0);
    });
  });
}
