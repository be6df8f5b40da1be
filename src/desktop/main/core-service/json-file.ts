import { readFileSync, renameSync, writeFileSync } from 'node:fs';

/** What a file holds; `missing` only when there is none, so that a file nobody can read is never taken for empty. */
export type JsonFile =
  { state: 'read'; value: unknown } | { state: 'missing' } | { state: 'unreadable'; error: unknown };

export function readJsonFile(path: string): JsonFile {
  try {
    // Some editors put a mark before the text that no JSON allows.
    return { state: 'read', value: JSON.parse(readFileSync(path, 'utf8').replace(/^\ufeff/, '')) };
  } catch (error) {
    const missing = error instanceof Error && 'code' in error && error.code === 'ENOENT';
    return missing ? { state: 'missing' } : { state: 'unreadable', error };
  }
}

/** Written beside the target first: a power cut leaves the old file or the new one, never half of it. */
export function writeJsonFile(path: string, value: unknown, mode?: number) {
  const sibling = `${path}.tmp`;
  writeFileSync(sibling, JSON.stringify(value, null, 2), { encoding: 'utf8', mode, flush: true });
  renameSync(sibling, path);
}
