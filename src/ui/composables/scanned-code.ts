import { presentacionDelCodigo } from '../../core/domain/catalogue/product-model';
import { type ProductIndex, productByCode } from '../../core/domain/catalogue/product-search';

/** Nobody types that many digits on end at a till: a scanner did. */
export const looksScanned = (text: string) => /\d{8}/.test(text);

/** "1,250.00": as papers write it, with commas that only part the thousands. */
const withThousands = (text: string) => /^\d{1,3}(,\d{3})+(\.\d*|,\d{3})$/.test(text.trim());

/** Whether the text is a number as people type it, begun or whole. */
export const isNumber = (text: string) => /^\d*[.,]?\d*$/.test(text.trim()) || withThousands(text);

/** For an input that takes a number: as text, so that the code that a scanner types there instead arrives whole. */
export const NUMBER_FIELD = { type: 'text', inputmode: 'decimal', autocomplete: 'off', 'data-numpad': '' } as const;

/** A typed number; 0 for any other text. */
export function numberIn(text: string) {
  if (!isNumber(text)) return 0;
  return Number(withThousands(text) ? text.replaceAll(',', '') : text.replace(',', '.')) || 0;
}

/** The same of an amount of money: 1,250 soles are more than a thousand, where 1,250 kilos are a little over one. */
export const amountIn = (text: string) => numberIn(/^\s*\d{1,3},\d{3}\s*$/.test(text) ? text.replace(',', '') : text);

/**
 * A scanner types wherever the cursor stands, and a field for a number then holds the code of a product behind what
 * was typed before. Without one, the text is what it looks like.
 */
export function scannedInto(index: ProductIndex, text: string) {
  for (let start = 0; start < text.length; start++) {
    const typedBefore = text.slice(0, start);
    const code = text.slice(start);
    if (!isNumber(typedBefore.replace(/^[-−]/, '')) || (isNumber(code) && !looksScanned(code))) return undefined;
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
