import { PackedAnswer } from '../../shell/packed-answer';
import type { CoreService } from './core-service';

/**
 * Reads what the window asks for first while it is still opening: 50,000 products take a second, and until they are
 * there nobody can sell. For later questions nothing lies ready.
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
  // Between two commands: what one has changed and not yet written would be missing for good.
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
