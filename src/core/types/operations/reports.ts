import type { ComprobantesReport, ComprobantesRequest } from '../fiscal-report';
import type { ProfitabilityReport, ProfitabilityRequest } from '../profitability';
import type { PackingTable } from './form';

/** What the owner looks at after closing time. */
export interface ReportsOperations {
  getProfitability(request?: ProfitabilityRequest): ProfitabilityReport;
  getComprobantesReport(request?: ComprobantesRequest): ComprobantesReport;
}

export const reportsOperations: PackingTable<ReportsOperations> = {
  getProfitability: 'given',
  getComprobantesReport: 'given',
};
