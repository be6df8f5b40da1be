import { expect, it } from 'vitest';
import type { ChargedLine } from './cart-pricing';
import { diferenciaDeCorreccion, type OriginalLine } from './sale-correction';

/** Three units at 10.00, of which one came back already. */
const original: OriginalLine = {
  saleLineIndex: 0,
  quantity: 2,
  unitCode: 'NIU',
  unitPrice: 10,
  lineTotal: 30,
  lineQuantity: 3,
};
const line: { origen?: number } & ChargedLine & { unitCode: string } = {
  origen: 0,
  quantity: 2,
  unitCode: 'NIU',
  unitPrice: 10,
  taxRate: 0.18,
};

it.each([
  ['as it was', [line], [], [], 0, 0],
  ['one less', [{ ...line, quantity: 1 }], [1], [], 10, 0],
  ['two more', [{ ...line, quantity: 4 }], [], [2], 0, 20],
  ['another price', [{ ...line, unitPrice: 9.5 }], [2], [2], 20, 19],
  ['a price that only looks different', [{ ...line, unitPrice: 10.00004 }], [], [], 0, 0],
  ['another product', [{ ...line, origen: undefined, quantity: 1, unitPrice: 65 }], [2], [1], 20, 65],
])('%s', (_, cart, removed, added, quitado, agregado) => {
  const difference = diferenciaDeCorreccion([original], cart, true);
  expect(difference.quitar.map(({ quantity }) => quantity)).toEqual(removed);
  expect(difference.agregar.map(({ quantity }) => quantity)).toEqual(added);
  expect(difference).toMatchObject({ quitado, agregado });
});

it('adds the IGV if prices don’t include it, as the new sale will', () => {
  const cart = [{ ...line, origen: undefined, quantity: 1 }];
  expect(diferenciaDeCorreccion([], cart, false).agregado).toBe(11.8);
});

it('names the units that the customer gives back', () => {
  const radios = { ...original, serialNumbers: ['A', 'B'] };
  const { quitar } = diferenciaDeCorreccion([radios], [{ ...line, quantity: 1, serialNumbers: ['a'] }], true);
  expect(quitar).toEqual([{ saleLineIndex: 0, quantity: 1, serialNumbers: ['B'] }]);
});
