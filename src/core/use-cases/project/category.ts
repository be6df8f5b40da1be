import type { CategoryReadModel } from '../../types/categories';
import { listedRecord, type Projection } from './projection';

const { created, updated, deactivated } = listedRecord<CategoryReadModel>(
  {
    id: 'categoryId',
    find: (store, id) => store.getCategoryById(id),
    save: (store, category) => store.saveCategory(category),
  },
  { categoryId: 'text', code: 'text', name: 'text' },
);

export const category: Projection<'category'> = {
  CategoryCreated: created,
  CategoryUpdated: updated,
  CategoryDeactivated: deactivated,
};
