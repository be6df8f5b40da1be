import { Worker } from 'node:worker_threads';
import { DomainError, type ErrorCode } from '../../../core/domain/domain-error';
import { computeReturnsReport } from '../../../core/domain/reports/returns-report';
import type { CoreContext } from '../../../core/types/context';
import type { ReturnsReport } from '../../../core/types/returns';
import { getInterSiteAccount } from '../../../core/use-cases/accounts/inter-site';
import { listAlerts, listInvoiceAlerts } from '../../../core/use-cases/alerts';
import { getControlDeCaja } from '../../../core/use-cases/cash/cash-control';
import { buildPromotionReport, listPromotionSales } from '../../../core/use-cases/catalogue/promotions';
import { getComprobantesReport } from '../../../core/use-cases/reports/fiscal-report';
import { getProfitability } from '../../../core/use-cases/reports/profitability';
import { getReorderSuggestions } from '../../../core/use-cases/restock/reorder-suggestions';
import { getStoreRestockControl } from '../../../core/use-cases/restock/restock-control';
import { listReturns } from '../../../core/use-cases/sales/sale-lists';
import type { CoreService } from './core-service';
import { packCatalogue, packStock } from './first-answers';

/** Reads that go through years of records. In the terminal's own thread they would keep the queue at the till waiting. */
const HEAVY_READS = {
  packCatalogue,
  packStock,
  getProfitability,
  getComprobantesReport,
  getControlDeCaja,
  getReturnsReport: async (core: CoreContext, tenantId: string): Promise<ReturnsReport> =>
    computeReturnsReport(await core.readModelStore.listSaleReturns(tenantId)),
  listReturns,
  buildPromotionReport,
  listPromotionSales,
  listAlerts,
  listInvoiceAlerts,
  getReorderSuggestions,
  getStoreRestockControl,
  getInterSiteAccount,
};

type HeavyReads = typeof HEAVY_READS;
export type HeavyRead = keyof HeavyReads;
type Question<Read extends HeavyRead> =
  Parameters<HeavyReads[Read]> extends [CoreContext, ...infer Args] ? Args : never;
type Answer<Read extends HeavyRead> = Awaited<ReturnType<HeavyReads[Read]>>;

/** What the thread is told, and what it says when it is done. */
export interface ThreadTask {
  dbPath: string;
  read: HeavyRead;
  question: unknown[];
}
export type ThreadResult = { answer: unknown } | { message: string; code?: ErrorCode };

/** The question's arguments fit the read: `HeavyReader.read` checked them. */
export const readHeavily = (core: CoreContext, { read, question }: Omit<ThreadTask, 'dbPath'>) =>
  (HEAVY_READS[read] as (core: CoreContext, ...question: unknown[]) => Promise<unknown>)(core, ...question);

/** Does heavy reads beside the till, one at a time: each may need much memory. */
export class HeavyReader {
  private last: Promise<unknown> = Promise.resolve();

  constructor(private readonly service: CoreService) {}

  read<Read extends HeavyRead>(read: Read, ...question: Question<Read>): Promise<Answer<Read>> {
    const answer = this.last.then(() => this.readAtOnce(read, ...question));
    this.last = answer.catch(() => {});
    return answer;
  }

  /** For the few that somebody waits for at the start. */
  readAtOnce<Read extends HeavyRead>(read: Read, ...question: Question<Read>): Promise<Answer<Read>> {
    const { dbPath, readerThread } = this.service.options;
    return (
      readerThread
        ? inThread(readerThread, { dbPath, read, question })
        : readHeavily(this.service.requireContext(), { read, question })
    ) as Promise<Answer<Read>>;
  }
}

const inThread = (file: URL, task: ThreadTask) =>
  new Promise<unknown>((resolve, reject) => {
    const thread = new Worker(file, { workerData: task });
    thread.once('message', (result: ThreadResult) => {
      if ('answer' in result) resolve(result.answer);
      else reject(new DomainError(result.message, result.code));
    });
    thread.once('error', reject);
    thread.once('exit', () => reject(new Error('La consulta se interrumpió.')));
  });
