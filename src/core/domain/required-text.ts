import { DomainError } from './domain-error';

/** Trimmed; a blank text counts as none. */
export const optionalText = (text: string | null | undefined) => text?.trim() || undefined;

export function requiredText(text: string | null | undefined, label: string) {
  const given = optionalText(text);
  if (!given) throw new DomainError(`Falta ${label}.`);
  return given;
}
