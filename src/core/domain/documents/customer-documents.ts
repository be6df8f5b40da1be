/** The tax number of a business or of a person with a business: 11 digits that begin in one of four ways. */
export const esRuc = (text: string | null | undefined) => /^(10|15|17|20)\d{9}$/.test((text ?? '').trim());

/** A customer with a RUC gets a factura, everybody else a boleta. */
export const tipoComprobantePara = (customerDocument: string | null | undefined): 'factura' | 'boleta' =>
  esRuc(customerDocument) ? 'factura' : 'boleta';

/** Documents are typed with blanks and hyphens; only the digits count. */
export const digitsOf = (document: string | null | undefined) => (document ?? '').replace(/\D/g, '');

export type DocumentKind = 'DNI' | 'RUC' | 'DOC';

/** By its length: 8 digits of a person, 11 of a business, or some other document. */
export function documentKind(document: string | null | undefined): DocumentKind {
  const { length } = digitsOf(document);
  if (length === 11) return 'RUC';
  return length === 8 ? 'DNI' : 'DOC';
}
