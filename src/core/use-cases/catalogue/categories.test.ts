import { beforeEach, expect, test } from 'vitest';
import { createTestShop, type TestShop } from '../../testing/shop';
import type { CreateCategory, UpdateCategory } from '../../types/categories';
import { createCategory, deactivateCategory, listCategories, updateCategory } from './categories';

let shop: TestShop;
beforeEach(async () => {
  shop = await createTestShop({ config: { categoryCodeGeneration: 'auto' } });
});

const create = (name: string, parentCategoryId?: string, changes: Partial<CreateCategory> = {}) =>
  createCategory(shop, { ...shop.as('supervisor'), name, parentCategoryId, ...changes });
const update = (categoryId: string, changes: Partial<UpdateCategory>) =>
  updateCategory(shop, { ...shop.as('supervisor'), categoryId, ...changes });

test('codes are unique in any letter case, and made automatically only if the company wants it', async () => {
  expect((await create('Bebidas', undefined, { code: ' beb ' })).code).toBe('BEB');
  await expect(create('Otra', undefined, { code: 'Beb' })).rejects.toThrow(
    'Ya existe una categoría con el código "Beb".',
  );
  expect((await create('Abarrotes')).code).toMatch(/^CAT-[A-Z0-9]{6,}$/);
  await shop.configure({ categoryCodeGeneration: 'manual' });
  await expect(create('Bazar')).rejects.toThrow('Con códigos manuales, la categoría necesita su código.');
});

test('the tree has four levels and no circles', async () => {
  const path = [await create('1')];
  for (const name of ['2', '3', '4']) path.push(await create(name, path.at(-1)?.categoryId));
  const [first, second, , fourth] = path.map(({ categoryId }) => categoryId) as [string, string, string, string];
  await expect(create('5', fourth)).rejects.toThrow('Category depth limit (4) exceeded.');
  await expect(update(first, { parentCategoryId: fourth })).rejects.toThrow('da vueltas sobre sí misma');
  await expect(update(first, { parentCategoryId: first })).rejects.toThrow('no puede ser su propia madre');
  await expect(update(first, { parentCategoryId: 'none' })).rejects.toThrow('No se encontró la categoría madre.');
  // Only the level of the moved category is checked, so its subcategories may end up deeper.
  const aside = await create('2b', first);
  expect(await update(second, { parentCategoryId: aside.categoryId })).toMatchObject({ name: '2' });
  expect(await listCategories(shop, shop.tenantId)).toHaveLength(5);
});

test('a name template is cleaned, and an empty one removed', async () => {
  const { categoryId, nameTemplate } = await create('Bebidas', undefined, {
    nameTemplate: ['brand', ' brand ', '', 'type'],
  });
  expect(nameTemplate).toEqual(['brand', 'type']);
  expect(await update(categoryId, { name: 'Refrescos' })).toMatchObject({ nameTemplate: ['brand', 'type'] });
  expect((await update(categoryId, { nameTemplate: [] })).nameTemplate).toBeUndefined();
});

test('only active subcategories keep a category from being switched off, which can’t be undone', async () => {
  const mother = await create('Bebidas');
  const child = await create('Gaseosas', mother.categoryId);
  const switchOff = (categoryId: string) => deactivateCategory(shop, { ...shop.as('supervisor'), categoryId });
  await expect(switchOff(mother.categoryId)).rejects.toThrow('todavía tiene subcategorías activas');
  await switchOff(child.categoryId);
  await switchOff(mother.categoryId);
  await expect(switchOff(mother.categoryId)).rejects.toThrow('Esa categoría ya está inactivo.');
  await expect(update(mother.categoryId, { name: 'X' })).rejects.toThrow('No se edita una categoría inactiva.');
});
