import { expect, it } from 'vitest';
import { fotoDe, quitadosEntre } from './cart-removals';

const pan = (quantity: number) => ({ productId: 'pan', name: 'Pan', unitCode: 'unit', quantity, unitPrice: 0.35 });
const leche = (quantity: number) => ({ productId: 'leche', name: 'Leche', unitCode: 'unit', quantity, unitPrice: 4 });

it.each([
  ['a line of two', [pan(3), leche(1)], [pan(3)], 'line', [['leche', 1, 4]]],
  ['some units', [pan(5)], [pan(2)], 'decrease', [['pan', 3, 1.05]]],
  [
    'everything',
    [pan(1), leche(2)],
    [],
    'clear',
    [
      ['pan', 1, 0.35],
      ['leche', 2, 8],
    ],
  ],
  ['the only line', [pan(1)], [], 'line', [['pan', 1, 0.35]]],
  ['one of two lines of the same goods', [pan(2), pan(3)], [pan(2)], 'decrease', [['pan', 3, 1.05]]],
] as const)('reports %s taken out of a cart', (_, before, after, kind, lines) => {
  const removal = quitadosEntre(fotoDe(before), fotoDe(after));
  expect(removal?.kind).toBe(kind);
  expect(removal?.lines.map(({ productId, quantity, amount }) => [productId, quantity, amount])).toEqual(lines);
});

it('reports nothing when goods were added', () => {
  expect(quitadosEntre(fotoDe([pan(1)]), fotoDe([pan(4), leche(1)]))).toBeUndefined();
});
