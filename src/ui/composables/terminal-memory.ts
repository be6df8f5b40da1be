/*
 * What this terminal remembers between its starts. A full or missing storage only means that nothing is remembered:
 * whoever asks has a default, and a choice just made holds until the window closes.
 */

export function recall(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

export function remember(key: string, text: string) {
  try {
    localStorage.setItem(key, text);
  } catch {
    // Not remembered, then.
  }
}

export function forget(key: string) {
  try {
    localStorage.removeItem(key);
  } catch {
    // Nothing was kept.
  }
}
