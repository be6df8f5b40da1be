import { canonicalJson } from './canonical-json';

/*
 * Two people may edit one list of a record, such as the prices agreed with wholesalers, at terminals that can't see each
 * other. Its entries are known by a key, and each edit tells which ones it touched.
 */

type KeyOf<Entry> = (entry: Entry) => string;

const byKey = <Entry>(entries: readonly Entry[], keyOf: KeyOf<Entry>) =>
  new Map(entries.map((entry) => [keyOf(entry), entry]));

/** The keys of what an edit added, changed or removed; none where it left the list alone. */
export function editedEntries<Entry>(before: readonly Entry[], after: readonly Entry[], keyOf: KeyOf<Entry>) {
  if (canonicalJson(before) === canonicalJson(after)) return undefined;
  const [old, edited] = [byKey(before, keyOf), byKey(after, keyOf)];
  const keys = new Set([...old.keys(), ...edited.keys()]);
  return [...keys].filter((key) => canonicalJson(old.get(key)) !== canonicalJson(edited.get(key)));
}

/** The list after an edit whose author may not have heard of others: the entries that it left alone stay as they are. */
export function withEditedEntries<Entry>(
  known: readonly Entry[],
  edited: readonly Entry[],
  touched: readonly string[],
  keyOf: KeyOf<Entry>,
): Entry[] {
  const [here, told, isTouched] = [byKey(known, keyOf), byKey(edited, keyOf), new Set(touched)];
  const listed = edited.flatMap((entry) => (isTouched.has(keyOf(entry)) ? entry : (here.get(keyOf(entry)) ?? [])));
  return [...listed, ...known.filter((entry) => !isTouched.has(keyOf(entry)) && !told.has(keyOf(entry)))];
}
