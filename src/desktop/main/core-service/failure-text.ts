/** How the database and the system say that the disk took nothing more. */
const UNWRITTEN = /^(SQLITE_FULL|SQLITE_IOERR.*|ENOSPC|EDQUOT)$/;

/** A failure in the words of the person at the till, as far as it isn't the core's own. */
export function failureText(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  return 'code' in error && UNWRITTEN.test(String(error.code))
    ? 'No se pudo escribir en el disco de esta computadora: está lleno o falla. Libera espacio y vuelve a intentar.'
    : error.message;
}
