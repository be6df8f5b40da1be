import type { UpdateSource } from '../shell/update-service';

/**
 * Who makes a Windows build names here where its releases lie and the public half of the key that signs
 * them. Without both, terminals stay at the version they were installed with.
 */
const UPDATE_HOST = '';
const PUBLIC_KEY = '';

/** Only an installed Windows terminal can replace itself. */
export function updateSource(packaged: boolean, currentVersion: string): UpdateSource | undefined {
  if (!packaged || process.platform !== 'win32' || !UPDATE_HOST || !PUBLIC_KEY) return undefined;
  return { feed: `https://${UPDATE_HOST}/win32/${process.arch}`, publicKey: PUBLIC_KEY, currentVersion };
}
