import { expect, it } from 'vitest';
import type { ProductReadModel } from '../../types/products';
import { elegirProductosParaPracticar, precioDe } from './practice';

const product = (
  productId: string,
  salePrice: number,
  active = true,
): Pick<ProductReadModel, 'productId' | 'active' | 'presentations'> => ({
  productId,
  active,
  presentations: [{ unitCode: 'unit', conversionFactor: 1, salePrice }],
});

it('lets a trainee practise with what the shop has on its shelves first', () => {
  const products = ['a', 'b', 'c', 'd'].map((id) => product(id, 2));
  const unfit = [product('gratis', 0), product('retirado', 2, false)];
  const stocked = new Set(['c', 'd', 'gratis', 'retirado']);
  const chosen = elegirProductosParaPracticar([...unfit, ...products], (id) => stocked.has(id), 3);
  expect(chosen.map(({ productId }) => productId)).toEqual(['c', 'd', 'a']);
});

it('prices a product by its unit, else by what it is sold in', () => {
  const box = { unitCode: 'box', conversionFactor: 6, salePrice: 20 };
  expect(precioDe({ presentations: [box, { unitCode: 'unit', conversionFactor: 1, salePrice: 3 }] })).toBe(3);
  expect(precioDe({ presentations: [box] })).toBe(20);
});
