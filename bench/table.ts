export interface Row {
  what: string;
  unit?: 'ms' | 'MB';
  /** At a tenth of the size, at the size asked for and, of commands, the same rows there by bare statements. */
  times: readonly (readonly number[])[];
  /** The most that the median should come to. */
  limit?: number;
  /** How long scans at the till had to wait meanwhile. */
  scans?: readonly number[];
}

/** No wait may grow by more when the shop grows tenfold. */
const MOST_GROWTH = 1.3;
/** A command may take so many times as long as its bare statements. */
const MOST_OVERHEAD = 5;

/** No scan may wait longer, whatever else the terminal does. */
const LONGEST_SCAN = 50;

const at = (share: number) => (times: readonly number[]) =>
  [...times].sort((one, other) => one - other)[Math.min(times.length - 1, Math.floor(times.length * share))] ?? 0;
const median = at(0.5);

const shown = (value: number) => value.toFixed(value < 100 ? 1 : 0);
/** What lies beyond its limit bears a mark. */
const marked = (value: number, most = Number.POSITIVE_INFINITY) => `${shown(value)}${value > most ? '!' : ' '}`;

const line = (what: string, ...cells: string[]) =>
  console.log([what.padEnd(40), ...cells.map((cell) => cell.padStart(12))].join(''));

export const printHead = () => line('', 'median', '95 %', '× a tenth', '× bare', 'scan waits');

export function printRow({ what, unit = 'ms', times, limit, scans }: Row) {
  const [small = [], large = [], bare] = times;
  line(
    what,
    `${marked(median(large), limit)}${unit}`,
    `${shown(at(0.95)(large))} ${unit}`,
    marked(median(large) / median(small), MOST_GROWTH),
    bare ? marked(median(large) / median(bare), MOST_OVERHEAD) : '',
    scans ? `${marked(Math.max(...scans), LONGEST_SCAN)}ms` : '',
  );
}

/** Commands a second: the more the better, and one company's work must not slow another's. */
export const printServer = ({ one, all }: { one: number; all: number }) =>
  line('a company’s server', `${shown(one)} /s`, `${shown(all)} /s`, '(one company, eight at once)');
