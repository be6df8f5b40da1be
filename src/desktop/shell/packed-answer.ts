import { promisify } from 'node:util';
import { gzip, type ZlibOptions } from 'node:zlib';

const compress = promisify<string, ZlibOptions, Buffer>(gzip);

/** The form in which long answers travel to the page. */
export const pack = (json: string) => compress(json, { level: 1 });

/** An answer that was written and packed beforehand, perhaps in another thread. */
export class PackedAnswer {
  constructor(readonly bytes: Uint8Array) {}
}

/** Packs the JSON text of a `PackedAnswer`. */
export const packJson = (json: string): Promise<Uint8Array> => pack(`{"value":${json}}`);

/** So many rows the page reads in one go. */
const ROWS_IN_A_LINE = 1000;

/** Packs a `PackedAnswer`. A long list travels in lines of rows: between two of them the page takes keys and scans. */
export function packAnswer(answer: unknown): Promise<Uint8Array> {
  if (!Array.isArray(answer) || answer.length <= ROWS_IN_A_LINE) return packJson(JSON.stringify(answer ?? null));
  const lines: string[] = [];
  for (let from = 0; from < answer.length; from += ROWS_IN_A_LINE) {
    lines.push(JSON.stringify(answer.slice(from, from + ROWS_IN_A_LINE)));
  }
  return pack(lines.join('\n'));
}
