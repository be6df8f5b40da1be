import type { ProductAttributeAssignment } from '../../types/attributes';
import type { CategoryReadModel } from '../../types/categories';
import { indexCategories, pathToRoot } from './categories';

/** Old templates may still hold this token; the category is never part of a product's name. */
export const CATEGORY_TOKEN = 'category';

export const DEFAULT_PRODUCT_NAME_TEMPLATE = ['type', 'brand', 'variant', 'net_content', 'container'];

/** The category's own template, else that of its nearest ancestor that has one, else the company's. */
export function resolveNameTemplate(
  categoryId: string | undefined,
  categories: readonly CategoryReadModel[],
  fallback: string[],
) {
  const byId = indexCategories(categories);
  const templates = pathToRoot(categoryId, byId).map((id) => byId.get(id)?.nameTemplate);
  return templates.find((template) => template?.length) ?? fallback;
}

/** "GALLETA MARCA A VAINILLA 120G PAQUETE": the attributes' values in the template's order. */
export function composeProductName(
  template: readonly string[],
  { attributes }: { categoryName?: string; attributes: readonly ProductAttributeAssignment[] },
) {
  const byCode = new Map(attributes.map((attribute) => [attribute.code, attribute]));
  byCode.delete(CATEGORY_TOKEN);
  return template
    .flatMap((code) => {
      const { value, unitCode = '' } = byCode.get(code) ?? {};
      return value?.trim() ? `${value.trim()}${unitCode.trim()}` : [];
    })
    .join(' ')
    .replace(/\s+/g, ' ')
    .toUpperCase();
}
