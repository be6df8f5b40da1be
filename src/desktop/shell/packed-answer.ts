import { promisify } from 'node:util';
import { gzip, type ZlibOptions } from 'node:zlib';

const compress = promisify<string, ZlibOptions, Buffer>(gzip);
const pack = (json: string) => compress(json, { level: 1 });

/**
 * The form in which long answers travel to the page, perhaps packed in another thread: the answer, and after it the rows
 * of its long lists, piece by piece. Between two pieces the page takes keys and scans.
 */
export class PackedAnswer {
  constructor(readonly pieces: readonly Uint8Array[]) {}
}

/** Rows that follow the answer: those of a field, or of the answer itself. */
export interface FollowingRows {
  field?: string;
  rows: unknown[];
}

const packFirst = (answer: unknown) => pack(`{"value":${JSON.stringify(answer)}}`);

const ROWS_IN_A_PIECE = 1000;
/** What the whole window waits for arrives in fewer pieces. */
const RECORDS_IN_A_PIECE = 5000;

/** The pieces of an answer whose one long list is there as JSON texts, record by record. */
export async function packRecords(answer: object, field: string, records: readonly string[]): Promise<Uint8Array[]> {
  const pieces = [await packFirst({ ...answer, [field]: [] })];
  for (let from = 0; from < records.length; from += RECORDS_IN_A_PIECE) {
    const rows = records.slice(from, from + RECORDS_IN_A_PIECE).join();
    pieces.push(await pack(`{"field":${JSON.stringify(field)},"rows":[${rows}]}`));
  }
  return pieces;
}

const isLong = (value: unknown): value is unknown[] => Array.isArray(value) && value.length > ROWS_IN_A_PIECE;

/** The pieces of any answer. */
export async function packAnswer(answer: unknown = null): Promise<Uint8Array[]> {
  const following: FollowingRows[] = [];
  const withoutLongLists = (value: unknown, field?: string) => {
    if (!isLong(value)) return value;
    for (let from = 0; from < value.length; from += ROWS_IN_A_PIECE) {
      following.push({ field, rows: value.slice(from, from + ROWS_IN_A_PIECE) });
    }
    return [];
  };
  const isRecord = answer !== null && typeof answer === 'object' && !Array.isArray(answer);
  const first = isRecord
    ? Object.fromEntries(Object.entries(answer).map(([field, value]) => [field, withoutLongLists(value, field)]))
    : withoutLongLists(answer);
  const pieces = [await packFirst(first)];
  for (const rows of following) pieces.push(await pack(JSON.stringify(rows)));
  return pieces;
}
