export interface Scan {
  quantity: number;
  term: string;
}

/** What stands in a scan box: "3*arroz" and "3 x arroz" are three of what "arroz" finds. */
export function readScan(text: string, isCode: (text: string) => boolean = () => false): Scan {
  const [, digits, rest] = /^\s*(\d+)\s*[*x](.*)$/i.exec(text) ?? [];
  // A shop may label its planks "2X4-PINO": scanned, that is one plank.
  if (rest === undefined || isCode(text)) return { quantity: 1, term: text.trim() };
  return { quantity: Math.max(1, Number(digits)), term: rest.trim() };
}
