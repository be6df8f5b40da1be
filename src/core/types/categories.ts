import type { CommandBase } from './actor';

export interface CategoryReadModel {
  tenantId: string;
  categoryId: string;
  /** Upper case; unique within the company. */
  code: string;
  name: string;
  /** Absent: a root category. */
  parentCategoryId?: string;
  /** Deactivating is final. */
  active: boolean;
  createdAt: string;
  updatedAt: string;
  /**
   * The codes of the attributes that make up the names of its products, in their order. Subcategories without a
   * template of their own use it too.
   */
  nameTemplate?: string[];
}

export interface CreateCategory extends CommandBase {
  /** May be left out when the company's codes are automatic. */
  code?: string;
  name: string;
  parentCategoryId?: string;
  nameTemplate?: string[];
}

export interface UpdateCategory extends CommandBase {
  categoryId: string;
  code?: string;
  name?: string;
  parentCategoryId?: string;
  /** An empty list removes the category's own template. */
  nameTemplate?: string[];
}

export interface DeactivateCategory extends CommandBase {
  categoryId: string;
}
