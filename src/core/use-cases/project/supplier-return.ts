import type { SupplierReturnView } from '../../types/supplier-returns';
import { settleAnswers } from '../purchasing/answered-twice';
import { observeNumber } from './numbers';
import { type Projection, savesMember } from './projection';

const saved = savesMember<'supplierReturn', { supplierReturn: SupplierReturnView }>(
  'supplierReturn',
  { supplierReturnId: 'text', supplierId: 'text', items: 'records', status: 'text', createdAt: 'text' },
  async (store, supplierReturn) => {
    await observeNumber(store, supplierReturn.tenantId, 'supplier_return', supplierReturn.documentNumber);
    await store.saveSupplierReturn(supplierReturn);
    await settleAnswers(store, supplierReturn);
  },
);

export const supplierReturn: Projection<'supplier_return'> = {
  SupplierReturnCreated: saved,
  SupplierReturnResolved: saved,
};
