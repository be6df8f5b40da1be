import { DomainError } from './domain-error';

/** Trimmed; a blank text counts as none. */
export const optionalText = (text: string | null | undefined) => text?.trim() || undefined;

export function requiredText(text: string | null | undefined, label: string) {
  const given = optionalText(text);
  if (!given) throw new DomainError(`Falta ${label}.`);
  return given;
}

export const isEmail = (text: string) => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text);

/** `owner` as the refusal names them: "del cliente". */
export function optionalEmail(text: string | null | undefined, owner: string) {
  const email = optionalText(text);
  if (email && !isEmail(email)) throw new DomainError(`El correo ${owner} no tiene un formato válido.`);
  return email;
}
