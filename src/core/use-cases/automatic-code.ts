/**
 * A short code made of a fresh id's first characters, as many as it takes to be free. Ids made close together in
 * time begin alike and so get longer codes.
 */
export async function automaticCode(prefix: string, id: string, isTaken: (code: string) => Promise<boolean>) {
  const characters = id.replace(/[^A-Za-z0-9]/g, '').toUpperCase();
  for (let length = 6; length <= characters.length; length += 2) {
    const code = prefix + characters.slice(0, length);
    if (!(await isTaken(code))) return code;
  }
  return prefix + characters;
}
