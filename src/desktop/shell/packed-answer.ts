import { gzipSync } from 'node:zlib';

/** An answer to the page that was written and packed beforehand, perhaps in another thread. */
export class PackedAnswer {
  constructor(readonly bytes: Uint8Array) {}
}

/** Packs the JSON text of an answer in the form in which answers travel. */
export const packAnswer = (json: string): Uint8Array => gzipSync(`{"value":${json}}`, { level: 1 });
