import { DAY_MS } from '../../domain/calendar';
import { computeComprobantesReport } from '../../domain/reports/fiscal-report';
import type { CoreContext } from '../../types/context';
import type { ComprobantesReport, ComprobantesRequest } from '../../types/fiscal-report';
import { originalsOf } from '../documents/returned-sales';
import { weeksOf } from './time-slices';

/** The documents that were issued in a period, and those that should have been. */
export async function getComprobantesReport(
  core: CoreContext,
  tenantId: string,
  request: ComprobantesRequest = {},
): Promise<ComprobantesReport> {
  const store = core.readModelStore;
  const { from, to } = request;
  const report = computeComprobantesReport(request);
  // A document is never older than its sale. Most are from the same day, and the few later ones are read separately.
  const late = from ? await store.listSalesWithLateDocuments(tenantId) : [];
  const lateIds = new Set(late.map(({ saleId }) => saleId));
  report.addSales(late);
  const start = from && new Date(Date.parse(from) - DAY_MS).toISOString();
  for (const week of weeksOf([{ from: start, to }], core.clock.nowISO())) {
    const sales = await store.listSalesBetween(tenantId, week.from, week.to);
    report.addSales(sales.filter(({ saleId }) => !lateIds.has(saleId)));
  }
  const returns = (await store.listSaleReturnsBetween(tenantId, '', to)).filter(
    ({ fiscal, createdAt }) => fiscal && (!from || (fiscal.emittedAt || createdAt) >= from),
  );
  report.addReturns(returns, await originalsOf(core, returns, []));
  return report.result();
}
