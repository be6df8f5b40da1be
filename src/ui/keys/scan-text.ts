import { numberIn } from './scanned-code';

export interface Scan {
  quantity: number;
  term: string;
}

/**
 * Reads the text of a search field: "3*arroz" and "3 x arroz" mean three of the product that "arroz" finds, "12.5*cable"
 * twelve and a half metres. "2.5x16" is a name, since cables have such sizes.
 */
export function readScan(text: string, isCode: (text: string) => boolean = () => false): Scan {
  const [, whole, decimal, rest] = /^\s*(?:(\d+)\s*[*x]|(\d*[.,]\d+)\s*\*)(.*)$/i.exec(text) ?? [];
  // A shop may label its planks "2X4-PINO": scanned, that is one plank.
  if (rest === undefined || isCode(text)) return { quantity: 1, term: text.trim() };
  return { quantity: numberIn(whole ?? decimal ?? '') || 1, term: rest.trim() };
}

/** Whether a quantity such as "3*" waits for its goods. */
export const isOnlyQuantity = (text: string) => text.trim() !== '' && readScan(text).term === '';
