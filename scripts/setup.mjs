/** The first step of every command: packages, database driver and browser are there, and the program is built. */
import { spawnSync } from 'node:child_process';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { findCommand, installPackages, provideBrowser, readJson, SetupError } from './machine.mjs';

export const ROOT = dirname(dirname(fileURLToPath(import.meta.url)));

export function setUp() {
  const [major] = process.versions.node.split('.').map(Number);
  if (major < 20) throw new SetupError(`Node.js 20 or newer is needed; this is ${process.version}.`);
  if (!packagesAreCurrent()) {
    console.log('Installing the packages …');
    withCompiler(() => npm('ci', '--no-audit', '--no-fund'), 'The packages could not be installed');
  }
  if (!databaseOpens()) {
    console.log('Building the database driver for this Node.js …');
    withCompiler(() => npm('rebuild', 'better-sqlite3'), 'The database driver could not be built');
    if (!databaseOpens()) throw new SetupError('The database driver does not load. Delete node_modules and try again.');
  }
  provideBrowser();
}

/** What stands in node_modules is what the lock file names; a package that only other systems need may be missing. */
function packagesAreCurrent() {
  const wanted = readJson(join(ROOT, 'package-lock.json'))?.packages ?? {};
  const installed = readJson(join(ROOT, 'node_modules/.package-lock.json'))?.packages;
  if (!installed) return false;
  return Object.entries(wanted).every(
    ([path, { version, optional }]) =>
      path === '' || installed[path]?.version === version || (optional && !installed[path]),
  );
}

function databaseOpens() {
  try {
    const Database = createRequire(import.meta.url)('better-sqlite3');
    new Database(':memory:').close();
    return true;
  } catch {
    return false;
  }
}

/** The database driver is compiled where no ready build can be had. */
function withCompiler(install, failure) {
  const tools = ['c++', 'make', 'python3'];
  if (install()) return;
  if (tools.some((tool) => !findCommand(tool))) {
    if (installPackages('a compiler', ['build-essential', 'python3']) && install()) return;
    if (tools.some((tool) => !findCommand(tool))) {
      throw new SetupError(`${failure}. A C++ compiler, make and Python 3 may be what is missing.`);
    }
  }
  throw new SetupError(`${failure}; npm says why above.`);
}

function npm(...args) {
  const shell = process.platform === 'win32'; // npm is a batch file there
  return spawnSync('npm', args, { cwd: ROOT, stdio: ['ignore', 'inherit', 'inherit'], shell }).status === 0;
}

/** Runs a command's steps; what its user can mend is said in one sentence. */
export async function run(steps) {
  try {
    await steps();
  } catch (error) {
    console.error(error instanceof SetupError ? error.message : error);
    process.exit(1);
  }
}
