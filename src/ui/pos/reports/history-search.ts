import { fold } from '../../../core/domain/text';

/** What a row is found by, made ready once and not at every key. */
export interface Findable {
  numbers: string;
  words: string;
}

/** People write a number with or without what stands between its letters and digits. */
const bare = (text: string) => fold(text).replace(/[^a-z0-9]/g, '');

export const findableBy = (
  numbers: readonly (string | undefined)[],
  words: readonly (string | undefined)[],
): Findable => ({
  numbers: numbers.map((number) => bare(number ?? '')).join(' '),
  words: fold(words.join('\n')),
});

/** Whether a row is meant by what was typed: a part of one of its numbers, or of its words. */
export function matcherOf(typed: string) {
  const number = bare(typed);
  const words = fold(typed);
  return (row: Findable) => row.numbers.includes(number) || row.words.includes(words);
}
