import { isNumber, isPlainlyCode } from './scanned-code';

/** A key that typed a character, and when it was pressed. */
export interface TypedKey {
  key: string;
  at: number;
}

/** A scanner needs 1 to 30 ms from key to key. */
const SCANNER_MS = 45;
/** Fast hands need 80 to 100 ms, on a number pad too. */
const HAND_MS = 70;
/** What follows after a longer pause is something else. */
export const PAUSE_MS = 300;
const SHORTEST_CODE = 4;

/** An amount like 500.01, or a word: no scanner is needed for those. */
const isCodeLike = (text: string) => /\d/.test(text) && !(isNumber(text) && /[.,]/.test(text));

/**
 * Where among these keys the code begins that an Enter at `end` finishes; -1 when hands typed all of it. A number may have
 * been typed right before it. A busy machine can hold some keys back and let others follow at once, so the whole code's
 * pace counts, not that of each key.
 */
export function codeStart(
  keys: readonly TypedKey[],
  end: number,
  { isKnown, intoNumber }: { isKnown: (text: string) => boolean; intoNumber: boolean },
) {
  const waited = (position: number) =>
    (keys[position]?.at ?? end) - (keys[position - 1]?.at ?? Number.NEGATIVE_INFINITY);
  const starts = keys.flatMap((_, position) => {
    const text = keys
      .slice(position)
      .map(({ key }) => key)
      .join('');
    const pace = (end - (keys[position]?.at ?? end)) / text.length;
    return waited(position) > HAND_MS && text.length >= SHORTEST_CODE ? [{ position, text, pace }] : [];
  });

  // Where the pace leaves room for doubt, a few digits in a field for a number are one, though a product has them too.
  const known = starts.find(
    ({ text, pace }) => pace <= HAND_MS && isKnown(text) && (pace <= SCANNER_MS || !intoNumber || isPlainlyCode(text)),
  );
  // Behind a slow key stands what hands typed.
  const scanned =
    known ??
    starts.find(
      ({ position, text, pace }) => pace <= SCANNER_MS && waited(position + 1) <= HAND_MS && isCodeLike(text),
    );
  return scanned?.position ?? -1;
}
