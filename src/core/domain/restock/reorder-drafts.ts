import type { ReorderDraftLine, ReorderDraftReadModel } from '../../types/reorder';
import { DomainError } from '../domain-error';
import { optionalText } from '../required-text';
import { roundTo } from '../rounding';

export function buildReorderDraftModel({
  nowISO,
  supplierId,
  ...draft
}: Omit<ReorderDraftReadModel, 'updatedAt'> & { nowISO: string }): ReorderDraftReadModel {
  const supplierName = optionalText(draft.supplierName);
  if (!supplierName) throw new DomainError('El pedido necesita el proveedor.');
  if (!draft.locationId) throw new DomainError('El pedido necesita el almacén de destino.');
  const lines = draft.lines.map(draftLine);
  if (lines.length === 0) throw new DomainError('El pedido necesita al menos una línea.');
  return {
    tenantId: draft.tenantId,
    draftId: draft.draftId,
    locationId: draft.locationId,
    ...(supplierId && { supplierId }),
    supplierName,
    lines,
    ...(draft.purchaseOrderId && { purchaseOrderId: draft.purchaseOrderId }),
    createdBy: draft.createdBy,
    terminalId: draft.terminalId,
    createdAt: draft.createdAt,
    updatedAt: nowISO,
  };
}

function draftLine({ productId, sku, name, unitCode, ...line }: ReorderDraftLine): ReorderDraftLine {
  if (!productId) throw new DomainError('Cada línea del pedido necesita su producto.');
  const quantity = roundTo(line.quantity, 0);
  if (!(quantity > 0)) throw new DomainError('Cada línea del pedido necesita una cantidad mayor a cero.');
  return {
    productId,
    sku,
    name,
    quantity,
    unitCost: roundTo(zeroOrMore(line.unitCost), 4),
    unitCode,
    taxRate: zeroOrMore(line.taxRate),
  };
}

/** What isn't known yet counts as 0. */
const zeroOrMore = (value: number) => (Number.isFinite(value) && value >= 0 ? value : 0);
