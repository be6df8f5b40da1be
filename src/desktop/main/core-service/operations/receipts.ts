import type { Asynchronous } from '../../../../core/types/operations/form';
import type { ReceiptsOperations } from '../../../../core/types/operations/receipts';
import type { ReceiptKind } from '../../../../core/types/receipts';
import { getReceipt } from '../../../../core/use-cases/documents/receipt-detail';
import type { CoreService } from '../core-service';
import { tenantQuery } from '../forms';

export const receipts = (service: CoreService): Asynchronous<ReceiptsOperations> => ({
  getReceipt: tenantQuery(service, (core, tenantId, kind: ReceiptKind, id: string) =>
    getReceipt(core, tenantId, service, kind, id),
  ),
});
