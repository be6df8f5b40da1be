import shapes, { type Shape } from 'virtual:request-shapes';
import { isRecord } from '../../../core/domain/kinds';
import type { OperationName } from '../../../core/types/operations';

/**
 * Checks the arguments of a request from the window. A value of another type than the contract says is refused. Fields
 * that the contract doesn't name are left out, so that the core never sees them. Whether a number or a name makes sense
 * is checked by the core.
 */
export const checkedRequest = (name: OperationName, args: unknown[]) =>
  Object.entries(shapes[name]).map(([argument, shape], position) => {
    const { value, wrong } = match(shape, args[position], argument);
    if (wrong) throw new Error(`Datos inválidos: ${wrong}.`);
    return value;
  });

/** The checked value or, in `wrong`, the path of the field whose value was refused, such as "sale.items.0.quantity". */
type Match = { value: unknown; wrong?: undefined } | { value?: undefined; wrong: string };

/** Above this number JavaScript can't store thousandths of a unit exactly. No shop has such quantities. */
const LARGEST_NUMBER = Number.MAX_SAFE_INTEGER / 1000;

const IS: Record<Extract<Shape, string>, (value: unknown) => boolean> = {
  text: (value) => typeof value === 'string',
  number: (value) => typeof value === 'number' && Math.abs(value) <= LARGEST_NUMBER,
  flag: (value) => typeof value === 'boolean',
  null: (value) => value === null,
  absent: (value) => value === undefined,
};

function match(shape: Shape, value: unknown, at: string): Match {
  if (typeof shape === 'string') return IS[shape](value) ? { value } : { wrong: at };
  if ('word' in shape) return value === shape.word ? { value } : { wrong: at };
  if ('oneOf' in shape) return matchOne(shape.oneOf, value, at);
  if ('list' in shape) {
    if (!Array.isArray(value)) return { wrong: at };
    const items = value.map((item, index) => match(shape.list, item, `${at}.${index}`));
    return items.find(({ wrong }) => wrong) ?? { value: items.map((item) => item.value) };
  }
  if (!isRecord(value)) return { wrong: at };
  const expected = Object.entries(shape.record);
  const { rest } = shape;
  if (rest) {
    const others = Object.keys(value).filter((name) => !Object.hasOwn(shape.record, name));
    expected.push(...others.map((name): [string, Shape] => [name, rest]));
  }
  const fields = expected.map(([name, field]) => ({
    name,
    ...match(field, Object.hasOwn(value, name) ? value[name] : undefined, `${at}.${name}`),
  }));
  const given = fields.filter((field) => field.value !== undefined).map((field) => [field.name, field.value]);
  return fields.find(({ wrong }) => wrong) ?? { value: Object.fromEntries(given) };
}

function matchOne(shapes: Shape[], given: unknown, at: string): Match {
  // Stored records may have null in a field without a value, so null counts as a missing value here. That isn't so for
  // numbers: JSON writes null for NaN, which has to be refused.
  const lacking = given === null && !shapes.includes('null') && !shapes.includes('number');
  let matched: Match = { wrong: at };
  for (const shape of shapes) {
    matched = match(shape, lacking ? undefined : given, at);
    if (!matched.wrong) break;
  }
  return matched;
}
