import { expect, test } from 'vitest';
import { canonDeCategoria, labelDeRubro, mejorCategoriaPorNombre, RUBROS_CANONICOS } from './business-lines';

test.each([
  ['Sopas y caldos', 'abarrotes'],
  ['Fideos y pastas', 'abarrotes'],
  ['Pasta dental', 'higiene'],
  ['Chocolate con leche', 'golosinas'],
  ['Galletas de chocolate', 'galletas'],
  ['Crema de leche', 'lacteos'],
  ['Cremas para peinar', 'higiene'],
  ['Jabón de ropa', 'limpieza'],
  ['Jabón', 'higiene'],
  ['Niños', 'bebe'],
  ['Sales', 'abarrotes'],
  ['Avenas', 'desayuno'],
  ['Mi categoría', null],
  ['', null],
])('"%s" belongs to %s', (name, canon) => {
  expect(canonDeCategoria(name)).toBe(canon);
});

test('the label of each line of business belongs to that line', () => {
  expect(RUBROS_CANONICOS.map(({ label }) => canonDeCategoria(label))).toEqual(
    RUBROS_CANONICOS.map(({ canon }) => canon),
  );
  expect(labelDeRubro('nada')).toBeNull();
});

test('the category that says most about the product is chosen; of equal ones, the earlier one', () => {
  const best = (minScore: number, ...names: string[]) =>
    mejorCategoriaPorNombre(
      names.map((name) => ({ name })),
      'Leche evaporada entera 400 g',
      minScore,
    )?.name;
  expect(best(0, 'Leches y yogures', 'Leche entera', 'Leche evaporada', 'Leche')).toBe('Leche entera');
  expect(best(1, 'Leches y yogures')).toBeUndefined();
  expect(best(-9, 'Té')).toBeUndefined();
});
