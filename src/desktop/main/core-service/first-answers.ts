import { PackedAnswer } from '../../shell/packed-answer';
import type { CoreService } from './core-service';

/**
 * Reads the catalogue and the stock while the window is still opening. Reading 50,000 products takes a second, and
 * nobody can sell before the window has them. Only the window's first question for each gets this answer.
 */
export function firstAnswers(service: CoreService) {
  const reading = readBoth(service);
  const once = (name: 'catalogue' | 'stock') => {
    const prepared = reading
      .then(async ({ tenantId, [name]: bytes }) => ({ tenantId, answer: new PackedAnswer(await bytes) }))
      .catch((error: unknown) => console.error('[CoreService] respuesta no preparada:', name, error));
    let asked = false;
    return async (sinceRevision?: unknown) => {
      if (asked || sinceRevision !== undefined) return undefined;
      asked = true;
      const ready = await prepared;
      return ready?.tenantId === service.tenantId ? ready.answer : undefined;
    };
  };
  return { listCatalogue: once('catalogue'), listStockLevels: once('stock') };
}

async function readBoth(service: CoreService) {
  await service.initialize();
  const { transactionManager, readModelStore: store } = service.requireContext();
  const { tenantId, heavyReader } = service;
  // The revisions are read between two commands. Otherwise they could include a change that isn't in the file yet. The
  // reader would miss it, and the window would never ask for it again.
  const [products, stock] = await transactionManager.runInTransaction(async () => [
    store.productChangesSince().revision,
    store.stockChangesSince().revision,
  ]);
  return {
    tenantId,
    catalogue: heavyReader.read('packCatalogue', tenantId, products),
    stock: heavyReader.read('packStock', tenantId, stock),
  };
}
