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
export const packAnswer = (json: string): Promise<Uint8Array> => pack(`{"value":${json}}`);
