import {
  assertCategoryPlace,
  buildCategoryModel,
  deactivateCategoryModel,
  indexCategories,
  updateCategoryModel,
} from '../../domain/catalogue/categories';
import { DomainError } from '../../domain/domain-error';
import { editedFields, enteredFields } from '../../domain/events';
import { requireMinimumRole } from '../../domain/roles';
import type { CategoryReadModel, CreateCategory, DeactivateCategory, UpdateCategory } from '../../types/categories';
import type { CoreContext } from '../../types/context';
import { automaticCode } from '../automatic-code';
import { ownRecord, recordSaver, runCommand } from '../frame';

const saveCategory = recordSaver('category', 'categoryId', (store, saved: CategoryReadModel) =>
  store.saveCategory(saved),
);

export function createCategory(core: CoreContext, command: CreateCategory): Promise<CategoryReadModel> {
  return runCommand(core, null, command, async () => {
    requireMinimumRole(command.actor, 'supervisor');
    const { tenantId } = command.actor;
    const code = command.code?.trim() || (await newCategoryCode(core, tenantId));
    if (await core.readModelStore.getCategoryByCode(tenantId, code)) throw codeTaken(code);
    if (command.parentCategoryId) {
      assertCategoryPlace(command.parentCategoryId, await categoriesById(core, tenantId));
    }
    const categoryId = core.idGenerator.nextId();
    const category = buildCategoryModel({ ...command, tenantId, categoryId, code, nowISO: core.clock.nowISO() });
    return saveCategory(core, command, 'CategoryCreated', category, enteredFields(category));
  });
}

export function updateCategory(core: CoreContext, command: UpdateCategory): Promise<CategoryReadModel> {
  return runCommand(core, null, command, async () => {
    requireMinimumRole(command.actor, 'supervisor');
    const { tenantId } = command.actor;
    const category = await ownCategory(core, command);
    const code = command.code?.trim().toUpperCase();
    if (code && code !== category.code) {
      const holder = await core.readModelStore.getCategoryByCode(tenantId, code);
      if (holder && holder.categoryId !== category.categoryId) throw codeTaken(code);
    }
    if (command.parentCategoryId) {
      assertCategoryPlace(command.parentCategoryId, await categoriesById(core, tenantId), category.categoryId);
    }
    const changed = updateCategoryModel(category, { ...command, nowISO: core.clock.nowISO() });
    return saveCategory(core, command, 'CategoryUpdated', changed, {
      ...enteredFields(changed),
      changed: editedFields(category, changed),
    });
  });
}

/** Products may still belong to the category. Only active subcategories keep it from being switched off. */
export function deactivateCategory(core: CoreContext, command: DeactivateCategory): Promise<CategoryReadModel> {
  return runCommand(core, null, command, async () => {
    requireMinimumRole(command.actor, 'supervisor');
    const category = await ownCategory(core, command);
    const active = await core.readModelStore.listCategories(command.actor.tenantId);
    if (active.some(({ parentCategoryId }) => parentCategoryId === category.categoryId)) {
      throw new DomainError('No se desactiva una categoría que todavía tiene subcategorías activas.');
    }
    const changed = deactivateCategoryModel(category, core.clock.nowISO());
    return saveCategory(core, command, 'CategoryDeactivated', changed, { categoryId: changed.categoryId });
  });
}

export const listCategories = (core: CoreContext, tenantId: string, includeInactive = false) =>
  core.readModelStore.listCategories(tenantId, includeInactive);

async function newCategoryCode(core: CoreContext, tenantId: string) {
  const config = await core.tenantConfigStore.getByTenantId(tenantId);
  if (config?.categoryCodeGeneration !== 'auto') {
    throw new DomainError('Con códigos manuales, la categoría necesita su código.');
  }
  const isTaken = async (code: string) => (await core.readModelStore.getCategoryByCode(tenantId, code)) !== null;
  return automaticCode('CAT-', core.idGenerator.nextId(), isTaken);
}

const codeTaken = (code: string) => new DomainError(`Ya existe una categoría con el código "${code}".`);

const categoriesById = async (core: CoreContext, tenantId: string) =>
  indexCategories(await core.readModelStore.listCategories(tenantId, true));

const ownCategory = async (core: CoreContext, { categoryId, actor }: DeactivateCategory) =>
  ownRecord(await core.readModelStore.getCategoryById(categoryId), actor, 'No se encontró la categoría.');
