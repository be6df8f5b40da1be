import { readFileSync, renameSync, writeFileSync } from 'node:fs';

/**
 * The content of a file. `missing` means that there is no file. A file that exists but can't be read is `unreadable`,
 * so that nobody takes it for a missing one.
 */
export type JsonFile =
  { state: 'read'; value: unknown } | { state: 'missing' } | { state: 'unreadable'; error: unknown };

export function readJsonFile(path: string): JsonFile {
  try {
    // Some editors write an invisible mark before the text, which JSON doesn't allow.
    return { state: 'read', value: JSON.parse(readFileSync(path, 'utf8').replace(/^\ufeff/, '')) };
  } catch (error) {
    const missing = error instanceof Error && 'code' in error && error.code === 'ENOENT';
    return missing ? { state: 'missing' } : { state: 'unreadable', error };
  }
}

/**
 * Writes a new file first and then lets it replace the old one. So after a power cut there is the old file or the new
 * one, never half of it.
 */
export function writeJsonFile(path: string, value: unknown, mode?: number) {
  const sibling = `${path}.tmp`;
  writeFileSync(sibling, JSON.stringify(value, null, 2), { encoding: 'utf8', mode, flush: true });
  renameSync(sibling, path);
}
