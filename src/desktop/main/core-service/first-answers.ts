import type { CoreContext } from '../../../core/types/context';
import { wholeStock } from '../../../core/use-cases/stock-levels';
import { PackedAnswer, packAnswer } from '../../shell/packed-answer';
import type { CoreService } from './core-service';

/** How far the till's own changes had come when the answers were read. */
interface Revisions {
  products: number;
  stock: number;
}

/** The whole catalogue and the whole stock, as `listCatalogue` and `listStockLevels` give them at first. */
export async function packFirstAnswers(core: CoreContext, tenantId: string, { products, stock }: Revisions) {
  const catalogue = await core.readModelStore.listProductsAsJson(tenantId);
  const levels = await wholeStock(core, tenantId);
  return {
    listCatalogue: packAnswer(`{"revision":${products},"complete":true,"products":${catalogue}}`),
    listStockLevels: packAnswer(JSON.stringify({ revision: stock, complete: true, levels })),
  };
}

/**
 * Reads what the window asks for first while it is still opening: 50,000 products take a second, and until they are
 * there nobody can sell. For later questions nothing lies ready.
 */
export function firstAnswers(service: CoreService) {
  const prepared = prepare(service).catch((error: unknown) => {
    console.error('[CoreService] catálogo no preparado:', error);
    return undefined;
  });
  const once = (name: keyof Awaited<ReturnType<typeof packFirstAnswers>>) => {
    let asked = false;
    return async (sinceRevision?: unknown) => {
      if (asked || sinceRevision !== undefined) return undefined;
      asked = true;
      const ready = await prepared;
      return ready?.tenantId === service.tenantId ? new PackedAnswer(ready.answers[name]) : undefined;
    };
  };
  return { listCatalogue: once('listCatalogue'), listStockLevels: once('listStockLevels') };
}

async function prepare(service: CoreService) {
  await service.initialize();
  const { transactionManager, readModelStore: store } = service.requireContext();
  const { tenantId } = service;
  // Between two commands: what one has changed and not yet written would be missing for good.
  const revisions = await transactionManager.runInTransaction(async () => ({
    products: store.productChangesSince().revision,
    stock: store.stockChangesSince().revision,
  }));
  return { tenantId, answers: await service.heavyReader.read('packFirstAnswers', tenantId, revisions) };
}
