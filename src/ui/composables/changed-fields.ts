import { canonicalJson } from '../../core/domain/canonical-json';

export const isSame = (one: unknown, other: unknown) =>
  Object.is(one, other) || canonicalJson(one) === canonicalJson(other);

/**
 * With what a form that stays open compares its next save. It shows the record as it is stored by now, with what others
 * changed meanwhile; but who typed on while it was saved keeps what they typed.
 */
export function afterSave<Fields>(sent: Fields, entered: () => Fields, showStored: () => void): Fields {
  if (!isSame(entered(), sent)) return sent;
  showStored();
  return entered();
}

/**
 * The fields that somebody changed, and no others: what is saved with them undoes nobody else's work. `together` names
 * fields that only make sense together: who changes the first of a row decides about all of it.
 */
export function changedFields<Fields extends object>(
  before: Fields,
  after: Fields,
  together: readonly (readonly [keyof Fields, ...(keyof Fields)[]])[] = [],
): Partial<Fields> {
  const fields = Object.keys({ ...before, ...after }) as (keyof Fields)[];
  const edited = fields.filter((field) => !isSame(before[field], after[field]));
  const decided = new Set([...edited, ...together.filter(([first]) => edited.includes(first)).flat()]);
  const changed: Partial<Fields> = {};
  for (const field of fields) if (decided.has(field)) changed[field] = after[field];
  return changed;
}
