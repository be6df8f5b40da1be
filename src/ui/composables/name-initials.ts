/** "Ana María Pérez" → "AP", "Ana" → "AN". */
export function initialsOf(name = '') {
  const words = name.trim().split(/\s+/);
  const [first = ''] = words;
  const last = words.length > 1 ? words.at(-1)?.slice(0, 1) : first.slice(1, 2);
  return `${first.slice(0, 1)}${last}`.toUpperCase();
}
