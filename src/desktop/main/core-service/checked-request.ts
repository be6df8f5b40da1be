import shapes, { type Shape } from 'virtual:request-shapes';
import type { OperationName } from '../../../core/types/operations';
import { isRecord } from './json-file';

/**
 * The window's arguments as the contract describes them: another kind of value is refused, and fields that the contract
 * doesn't name stay outside, whatever the core would make of them. Whether a number or a name makes sense is the core's
 * to say.
 */
export const checkedRequest = (name: OperationName, args: unknown[]) =>
  Object.entries(shapes[name]).map(([argument, shape], position) => {
    const matched = match(shape, args[position], argument);
    if ('wrong' in matched) throw new Error(`Datos inválidos: ${matched.wrong}.`);
    return matched.value;
  });

/** What a place of the request holds, or the place that isn't as it should be. */
type Matched = { value: unknown } | { wrong: string };

/** Beyond it thousandths of a unit get lost; no shop counts that far. */
const LARGEST_NUMBER = Number.MAX_SAFE_INTEGER / 1000;

const IS: Record<Extract<Shape, string>, (value: unknown) => boolean> = {
  text: (value) => typeof value === 'string',
  number: (value) => typeof value === 'number' && Math.abs(value) <= LARGEST_NUMBER,
  flag: (value) => typeof value === 'boolean',
  null: (value) => value === null,
  absent: (value) => value === undefined,
};

function match(shape: Shape, value: unknown, at: string): Matched {
  if (typeof shape === 'string') return IS[shape](value) ? { value } : { wrong: at };
  if ('word' in shape) return value === shape.word ? { value } : { wrong: at };
  if ('oneOf' in shape) return matchOne(shape.oneOf, value, at);
  if ('list' in shape) {
    if (!Array.isArray(value)) return { wrong: at };
    return matchAll(
      value.entries(),
      () => shape.list,
      at,
      (items) => items.map(([, item]) => item),
    );
  }
  if (!isRecord(value)) return { wrong: at };
  const { record, rest } = shape;
  const names = new Set([...Object.keys(record), ...(rest ? Object.keys(value) : [])]);
  const fields = [...names].map((name) => [name, Object.hasOwn(value, name) ? value[name] : undefined] as const);
  return matchAll(
    fields,
    (name) => record[name] ?? rest ?? 'absent',
    at,
    (found) => Object.fromEntries(found.filter(([, field]) => field !== undefined)),
  );
}

function matchAll<Key extends string | number>(
  parts: Iterable<readonly [Key, unknown]>,
  shapeOf: (key: Key) => Shape,
  at: string,
  whole: (parts: [Key, unknown][]) => unknown,
): Matched {
  const found: [Key, unknown][] = [];
  for (const [key, part] of parts) {
    const matched = match(shapeOf(key), part, `${at}.${key}`);
    if ('wrong' in matched) return matched;
    found.push([key, matched.value]);
  }
  return { value: whole(found) };
}

function matchOne(shapes: Shape[], given: unknown, at: string): Matched {
  // Records of earlier versions say null for what they lack. Not for numbers: there JSON says null for a wrong one.
  const lacking = given === null && !shapes.includes('null') && !shapes.includes('number');
  let matched: Matched = { wrong: at };
  for (const shape of shapes) {
    matched = match(shape, lacking ? undefined : given, at);
    if ('value' in matched) return matched;
  }
  return matched;
}
