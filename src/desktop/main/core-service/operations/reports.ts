import type { Asynchronous } from '../../../../core/types/operations/form';
import type { ReportsOperations } from '../../../../core/types/operations/reports';
import type { CoreService } from '../core-service';

export const reports = (service: CoreService): Asynchronous<ReportsOperations> => ({
  getProfitability: async (request) => service.heavyReader.read('getProfitability', service.tenantId, request),
  getComprobantesReport: async (request) =>
    service.heavyReader.read('getComprobantesReport', service.tenantId, request),
});
