/**
 * The text without accents. Lists do this for thousands of numbers, codes and names. Most of them have only plain
 * letters, so that is checked first.
 */
export const withoutAccents = (text: string) =>
  /[^\0-\x7f]/.test(text) ? text.normalize('NFD').replace(/[\u0300-\u036f]/g, '') : text;

/** The form in which texts are compared and searched: trimmed, lower case, without accents. */
export const fold = (text: string) => withoutAccents(text.trim().toLowerCase());

/** Ascending, by character codes: for ids and for dates and instants in ISO form. */
export const compareText = (one: string, other: string) => (one < other ? -1 : Number(one > other));

type WithText<Field extends string> = { [Key in Field]?: string };

/** Sorts records by one of their fields: an instant, a day or an id. Records without it come first. */
export const oldestFirst =
  <Field extends string>(field: Field) =>
  (one: WithText<Field>, other: WithText<Field>) =>
    compareText(one[field] ?? '', other[field] ?? '');

/** The other way round. Records without the field come last. */
export const newestFirst =
  <Field extends string>(field: Field) =>
  (one: WithText<Field>, other: WithText<Field>) =>
    compareText(other[field] ?? '', one[field] ?? '');
