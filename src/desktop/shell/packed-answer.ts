import { promisify } from 'node:util';
import { gzip, type ZlibOptions } from 'node:zlib';

const compress = promisify<string, ZlibOptions, Buffer>(gzip);
const pack = (json: string) => compress(json, { level: 1 });

/**
 * The form in which long answers travel to the page, perhaps packed in another thread: an answer in one piece, or the
 * rows of a long list in several. Between two pieces the page takes keys and scans.
 */
export class PackedAnswer {
  constructor(readonly pieces: readonly Uint8Array[]) {}
}

/** The pieces of an answer that is JSON text already. */
export const packJson = async (json: string): Promise<Uint8Array[]> => [await pack(`{"value":${json}}`)];

const ROWS_IN_A_PIECE = 1000;

/** The pieces of any answer. */
export async function packAnswer(answer: unknown): Promise<Uint8Array[]> {
  if (!Array.isArray(answer) || answer.length <= ROWS_IN_A_PIECE) return packJson(JSON.stringify(answer ?? null));
  const pieces: Uint8Array[] = [];
  for (let from = 0; from < answer.length; from += ROWS_IN_A_PIECE) {
    pieces.push(await pack(JSON.stringify(answer.slice(from, from + ROWS_IN_A_PIECE))));
  }
  return pieces;
}
