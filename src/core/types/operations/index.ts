import type { Asynchronous } from './form';
import { type TerminalOperations, terminalOperations } from './terminal';

/** Every operation that the window can ask of the core, by name. */
export interface Operations extends TerminalOperations {}

/** How each operation's arguments travel; the channels and the window's store are made from this table. */
export const OPERATIONS = {
  ...terminalOperations,
} as const;

export type OperationName = keyof Operations;

export type CoreOperations = Asynchronous<Operations>;

export { pack, unpack } from './form';
