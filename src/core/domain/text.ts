/** Without accents: base letters only. */
export const withoutAccents = (text: string) => text.normalize('NFD').replace(/[\u0300-\u036f]/g, '');

/** The form in which texts are compared and searched: trimmed, lower case, without accents. */
export const fold = (text: string) => withoutAccents(text.trim().toLowerCase());

/** Ascending, by character codes: for ids and for dates and instants in ISO form. */
export const compareText = (one: string, other: string) => (one < other ? -1 : Number(one > other));
