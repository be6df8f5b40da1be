/**
 * The contract with the window. Each family lists its operations once, as the signature that the window calls and
 * the core service answers; a table beside it tells how the arguments travel, since a channel carries one value.
 *
 * - `none`: nothing is sent
 * - `given`: the one argument as it is
 * - names: the arguments are packed into a record under these names; `...` adds the fields of an options record
 */
export type Packing = 'none' | 'given' | readonly string[];

// biome-ignore lint/suspicious/noExplicitAny: stands for operations of every signature
type AnyOperation = (...args: any[]) => unknown;

type PackingOf<Operation extends AnyOperation> = {
  0: 'none';
  1: 'given' | readonly [string];
  2: readonly [string, string];
  3: readonly [string, string, string];
}[Required<Parameters<Operation>>['length'] & (0 | 1 | 2 | 3)];

export type PackingTable<Family> = {
  readonly [Name in keyof Family]: Family[Name] extends AnyOperation ? PackingOf<Family[Name]> : never;
};

/** A family as the window and the host use it: the same signatures, but the answer comes later. */
export type Asynchronous<Family> = {
  [Name in keyof Family]: Family[Name] extends (...args: infer Args) => infer Answer
    ? (...args: Args) => Promise<Answer>
    : never;
};

/** What the host adds to a command. The window can't set these fields. */
export type AddedByHost = 'actor' | 'terminalId' | 'terminalSeries';

/** A command as the window sends it. */
export type Request<Command, Added extends PropertyKey = never> = Command extends unknown
  ? Omit<Command, AddedByHost | Added>
  : never;

export function pack(packing: Packing, args: unknown[]): unknown {
  if (packing === 'none') return undefined;
  if (packing === 'given') return args[0];
  const packed: Record<string, unknown> = {};
  packing.forEach((name, position) => {
    if (name === '...') Object.assign(packed, args[position]);
    else packed[name] = args[position];
  });
  return packed;
}

export function unpack(packing: Packing, payload: unknown): unknown[] {
  if (packing === 'none') return [];
  if (packing === 'given') return [payload];
  const packed = payload && typeof payload === 'object' ? (payload as Record<string, unknown>) : {};
  return packing.map((name) => (name === '...' ? packed : packed[name]));
}
