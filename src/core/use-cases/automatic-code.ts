/**
 * A short code made of the first characters of a new id. Ids made at nearly the same time begin with the same
 * characters: then the code gets longer, until it is one that isn't taken yet.
 */
export async function automaticCode(prefix: string, id: string, isTaken: (code: string) => Promise<boolean>) {
  const characters = id.replace(/[^A-Za-z0-9]/g, '').toUpperCase();
  for (let length = 6; length <= characters.length; length += 2) {
    const code = prefix + characters.slice(0, length);
    if (!(await isTaken(code))) return code;
  }
  return prefix + characters;
}
