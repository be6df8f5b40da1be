import { canonicalJson } from './canonical-json';

/*
 * Two people may edit the same list of a record, such as the prices agreed with wholesalers, at terminals that can't
 * reach each other. Each entry has a key, and each edit names the keys of the entries that it changed. So neither edit
 * undoes the other.
 */

type KeyOf<Entry> = (entry: Entry) => string;

const byKey = <Entry>(entries: readonly Entry[], keyOf: KeyOf<Entry>) =>
  new Map(entries.map((entry) => [keyOf(entry), entry]));

/** The keys of the entries that an edit added, changed or removed; undefined if it didn't change the list. */
export function editedEntries<Entry>(before: readonly Entry[], after: readonly Entry[], keyOf: KeyOf<Entry>) {
  if (canonicalJson(before) === canonicalJson(after)) return undefined;
  const [old, edited] = [byKey(before, keyOf), byKey(after, keyOf)];
  const keys = new Set([...old.keys(), ...edited.keys()]);
  return [...keys].filter((key) => canonicalJson(old.get(key)) !== canonicalJson(edited.get(key)));
}

/**
 * The list after an edit from another terminal. Entries that the edit didn't touch stay as they are here, since its
 * author may not have known their newest state.
 */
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
