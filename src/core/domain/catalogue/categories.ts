import type { AllFields } from '../../types/all-fields';
import type { CategoryReadModel, CreateCategory, UpdateCategory } from '../../types/categories';
import { DomainError } from '../domain-error';
import { requiredText } from '../required-text';

const MAX_CATEGORY_LEVEL = 4;

type NewCategory = Pick<CreateCategory, 'name' | 'parentCategoryId' | 'nameTemplate'> &
  Pick<CategoryReadModel, 'tenantId' | 'categoryId' | 'code'> & { nowISO: string };

export function buildCategoryModel(input: NewCategory): AllFields<CategoryReadModel> {
  const { tenantId, categoryId, parentCategoryId, nameTemplate, nowISO } = input;
  return {
    tenantId,
    categoryId,
    code: requiredText(input.code, 'Category code').toUpperCase(),
    name: requiredText(input.name, 'Category name'),
    parentCategoryId: parentCategoryId || undefined,
    active: true,
    createdAt: nowISO,
    updatedAt: nowISO,
    nameTemplate: nameTemplate && cleanTemplate(nameTemplate),
  };
}

type CategoryPatch = Pick<UpdateCategory, 'code' | 'name' | 'parentCategoryId' | 'nameTemplate'> & { nowISO: string };

/** A field that the patch leaves out keeps its value; an empty parent makes a root, an empty template removes it. */
export function updateCategoryModel(category: CategoryReadModel, patch: CategoryPatch): CategoryReadModel {
  if (!category.active) throw new DomainError('No se edita una categoría inactiva.');
  const template = patch.nameTemplate && cleanTemplate(patch.nameTemplate);
  return {
    ...category,
    code: requiredText(patch.code ?? category.code, 'Category code').toUpperCase(),
    name: requiredText(patch.name ?? category.name, 'Category name'),
    parentCategoryId: (patch.parentCategoryId ?? category.parentCategoryId) || undefined,
    nameTemplate: template?.length === 0 ? undefined : (template ?? category.nameTemplate),
    updatedAt: patch.nowISO,
  };
}

export function deactivateCategoryModel(category: CategoryReadModel, nowISO: string): CategoryReadModel {
  if (!category.active) throw new DomainError('Esa categoría ya está inactivo.');
  return { ...category, active: false, updatedAt: nowISO };
}

/** The ids of a category and of those above it, nearest first. The search ends at an unknown or repeated one. */
export function pathToRoot(categoryId: string | undefined, categoriesById: ReadonlyMap<string, CategoryReadModel>) {
  const path = new Set<string>();
  for (let id = categoryId; id && !path.has(id); id = categoriesById.get(id)?.parentCategoryId) path.add(id);
  return [...path];
}

export const indexCategories = (categories: readonly CategoryReadModel[]) =>
  new Map(categories.map((category) => [category.categoryId, category]));

/** Refuses a parent category that doesn't exist, is below the moved category, or is already at the last level. */
export function assertCategoryPlace(
  parentCategoryId: string,
  categoriesById: ReadonlyMap<string, CategoryReadModel>,
  movedCategoryId?: string,
) {
  if (parentCategoryId === movedCategoryId) throw new DomainError('Una categoría no puede ser su propia madre.');
  const above = new Set<string>();
  let id: string | undefined = parentCategoryId;
  while (id) {
    if (above.has(id) || id === movedCategoryId) {
      throw new DomainError('Esa jerarquía de categorías da vueltas sobre sí misma.');
    }
    above.add(id);
    const category = categoriesById.get(id);
    if (!category) throw new DomainError('No se encontró la categoría madre.');
    id = category.parentCategoryId;
  }
  if (above.size >= MAX_CATEGORY_LEVEL) {
    throw new DomainError(`Category depth limit (${MAX_CATEGORY_LEVEL}) exceeded.`);
  }
}

const cleanTemplate = (template: readonly string[]) => [
  ...new Set(template.flatMap((token) => String(token ?? '').trim() || [])),
];
