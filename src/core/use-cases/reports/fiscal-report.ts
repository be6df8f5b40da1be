import { computeComprobantesReport } from '../../domain/reports/fiscal-report';
import type { CoreContext } from '../../types/context';
import type { ComprobantesReport, ComprobantesRequest } from '../../types/fiscal-report';
import { originalsOf } from '../documents/returned-sales';

const DAY_MS = 86_400_000;

/** The documents issued in a period, or that should have been. */
export async function getComprobantesReport(
  core: CoreContext,
  tenantId: string,
  request: ComprobantesRequest = {},
): Promise<ComprobantesReport> {
  const store = core.readModelStore;
  const { from, to } = request;
  // A document is never older than its sale. Most are of the same day; the few others have a read of their own.
  const start = from ? new Date(Date.parse(from) - DAY_MS).toISOString() : '';
  const recent = await store.listSalesBetween(tenantId, start, to);
  const late = from ? await store.listSalesWithLateDocuments(tenantId) : [];
  const sales = [...new Map([...recent, ...late].map((sale) => [sale.saleId, sale])).values()];
  const returns = (await store.listSaleReturnsBetween(tenantId, '', to)).filter(
    ({ fiscal, createdAt }) => fiscal && (!from || (fiscal.emittedAt ?? createdAt) >= from),
  );
  const originals = await originalsOf(core, returns, sales);
  return computeComprobantesReport([...sales, ...originals], returns, request);
}
