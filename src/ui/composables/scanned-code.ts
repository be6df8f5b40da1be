import { presentacionDelCodigo } from '../../core/domain/catalogue/product-model';
import { type ProductIndex, productByCode } from '../../core/domain/catalogue/product-search';

/** Nobody types that many digits on end at a till: a scanner did. */
export const looksScanned = (text: string) => /\d{8}/.test(text);

/** Whether the text is a number as people type it, begun or whole. */
export const isNumber = (text: string) => /^\d*[.,]?\d*$/.test(text.trim());

/** For an input that takes a number: as text, so that the code that a scanner types there instead arrives whole. */
export const NUMBER_FIELD = { type: 'text', inputmode: 'decimal', autocomplete: 'off', 'data-numpad': '' } as const;

/** A typed number; 0 for any other text. */
export const numberIn = (text: string) => (isNumber(text) ? Number(text.replace(',', '.')) || 0 : 0);

/**
 * A scanner types wherever the cursor stands, and a field for a number then holds the code of a product behind what
 * was typed before. Without one, the text is what it looks like.
 */
export function scannedInto(index: ProductIndex, text: string) {
  for (let start = 0; start < text.length; start++) {
    const typedBefore = text.slice(0, start);
    const code = text.slice(start);
    if (!isNumber(typedBefore) || (isNumber(code) && !looksScanned(code))) return undefined;
    const product = productByCode(index, code);
    if (product) return { typedBefore, product, presIndex: Math.max(0, presentacionDelCodigo(product, code)) };
  }
  return undefined;
}

/** The same in a field for words, such as a reason: the code stands behind them. */
export function scannedAfterWords(index: ProductIndex, text: string) {
  const words = text.replace(/\d+$/, '');
  const scan = scannedInto(index, text.slice(words.length));
  return scan && { ...scan, typedBefore: words + scan.typedBefore };
}

export const unknownCode = (code: string) => `No hay ningún producto con el código ${code.trim()}.`;
