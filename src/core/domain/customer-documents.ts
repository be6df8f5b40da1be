/** The tax number of a business or of a person with a business: 11 digits that begin in one of four ways. */
export const esRuc = (text: string | null | undefined) => /^(10|15|17|20)\d{9}$/.test((text ?? '').trim());

/** Who gives a RUC gets a factura, everybody else a boleta. */
export const tipoComprobantePara = (customerDocument: string | null | undefined): 'factura' | 'boleta' =>
  esRuc(customerDocument) ? 'factura' : 'boleta';
