import type { PlannedRow } from '../../../../core/types/product-import';
import { inSteps } from '../../../composables/rests';

/*
 * The rows of a plan as text, one behind the other. The window takes them over whole in a moment and reads each when it is
 * needed: as objects, 50,000 rows would keep scans at the till waiting whenever the window tidies up its memory.
 */

export interface PackedRows {
  text: Uint8Array<ArrayBuffer>;
  /** Where each row ends in the text. */
  ends: Uint32Array<ArrayBuffer>;
}

export async function packRows(rows: readonly PlannedRow[]): Promise<PackedRows> {
  const encoder = new TextEncoder();
  const parts = rows.map((row) => encoder.encode(JSON.stringify(row)));
  let end = 0;
  const ends = Uint32Array.from(parts, ({ length }) => {
    end += length;
    return end;
  });
  return { text: new Uint8Array(await new Blob(parts).arrayBuffer()), ends };
}

export function unpackRows({ text, ends }: PackedRows) {
  const decoder = new TextDecoder();
  const positions = Array.from(ends, (_, position) => position);
  const at = (position: number): PlannedRow =>
    JSON.parse(decoder.decode(text.subarray(ends[position - 1] ?? 0, ends[position])));
  return {
    positions,
    at,
    async *[Symbol.asyncIterator]() {
      for await (const step of inSteps(positions)) for (const position of step) yield at(position);
    },
  };
}

export type PlannedRows = ReturnType<typeof unpackRows>;
