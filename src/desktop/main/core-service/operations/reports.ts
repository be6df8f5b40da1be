import type { Asynchronous } from '../../../../core/types/operations/form';
import type { ReportsOperations } from '../../../../core/types/operations/reports';
import type { CoreService } from '../core-service';
import { heavyTenantQuery } from '../forms';

export const reports = (service: CoreService): Asynchronous<ReportsOperations> => ({
  getProfitability: heavyTenantQuery(service, 'getProfitability'),
  getComprobantesReport: heavyTenantQuery(service, 'getComprobantesReport'),
});
