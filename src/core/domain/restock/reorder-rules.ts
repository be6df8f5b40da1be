import type { ReorderRuleReadModel } from '../../types/reorder';
import { DomainError } from '../domain-error';
import { roundQuantity } from '../rounding';

const level = (quantity: number) => {
  if (!(Number.isFinite(quantity) && quantity >= 0)) {
    throw new DomainError('El mínimo, el punto de reposición y el objetivo tienen que ser números de cero o más.');
  }
  return roundQuantity(quantity);
};

export function buildReorderRuleModel({
  nowISO,
  createdAt,
  preferredSupplierId,
  ...rule
}: Omit<ReorderRuleReadModel, 'createdAt' | 'updatedAt'> & {
  nowISO: string;
  createdAt?: string;
}): ReorderRuleReadModel {
  return {
    tenantId: rule.tenantId,
    productId: rule.productId,
    locationId: rule.locationId,
    minStock: level(rule.minStock),
    reorderPoint: level(rule.reorderPoint),
    targetStock: level(rule.targetStock),
    ...(preferredSupplierId && { preferredSupplierId }),
    createdAt: createdAt ?? nowISO,
    updatedAt: nowISO,
  };
}
