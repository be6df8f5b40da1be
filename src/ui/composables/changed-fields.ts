import { canonicalJson } from '../../core/domain/canonical-json';

const same = (one: unknown, other: unknown) => Object.is(one, other) || canonicalJson(one) === canonicalJson(other);

/** The fields that somebody changed, and no others: what is saved with them undoes nobody else's work. */
export function changedFields<Fields extends object>(before: Fields, after: Fields): Partial<Fields> {
  const changed: Partial<Fields> = {};
  for (const field of Object.keys({ ...before, ...after }) as (keyof Fields)[]) {
    if (!same(before[field], after[field])) changed[field] = after[field];
  }
  return changed;
}
