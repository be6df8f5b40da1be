import { canonicalJson } from '../../core/domain/canonical-json';

export const isSame = (one: unknown, other: unknown) =>
  Object.is(one, other) || canonicalJson(one) === canonicalJson(other);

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
