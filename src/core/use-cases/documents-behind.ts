import { mapaDeDocumentos } from '../domain/stock/traceability';
import type { CoreContext } from '../types/context';
import type { DocumentRef } from '../types/serials';

/** Number and kind of the documents with these ids. */
export async function documentsBehind(
  { readModelStore: store }: Pick<CoreContext, 'readModelStore'>,
  tenantId: string,
  ids: Iterable<string | undefined>,
): Promise<Map<string, DocumentRef>> {
  const asked = [...new Set(ids)].filter((id): id is string => Boolean(id));
  return mapaDeDocumentos(await store.listDocumentHeads(tenantId, asked));
}
