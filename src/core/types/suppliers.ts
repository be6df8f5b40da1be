import type { ProcurementMode } from './tenant-config';

/** "delivery": the supplier brings the goods; "pickup": the shop collects them. */
export type FulfillMode = 'delivery' | 'pickup';

export interface SupplierReadModel {
  tenantId: string;
  supplierId: string;
  code: string;
  name: string;
  taxId?: string;
  email?: string;
  phone?: string;
  contactName?: string;
  /** Days from order to arrival; 0 is the same day, absent is unknown. */
  leadTimeDays?: number;
  orderFrequencyDays?: number;
  fulfillmentMode?: FulfillMode;
  /** 0 = Sunday … 6 = Saturday. */
  deliveryWeekday?: number;
  minimumOrderAmount?: number;
  /** Absent: the company's own rule. */
  procurementMode?: ProcurementMode;
  active: boolean;
  createdAt: string;
  updatedAt: string;
}
