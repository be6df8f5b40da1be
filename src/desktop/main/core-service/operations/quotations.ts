import type { Asynchronous } from '../../../../core/types/operations/form';
import type { QuotationsOperations } from '../../../../core/types/operations/quotations';
import {
  acceptQuotation,
  cancelQuotation,
  createQuotation,
  enlacePublicoDeCotizacion,
  getQuotation,
  listQuotations,
  markQuotationSent,
  updateQuotation,
} from '../../../../core/use-cases/documents/quotations';
import type { CoreService } from '../core-service';
import { command, confirmed, idCommand, own, signed, signedWithSeries, storeRead, tenantQuery } from '../forms';

export const quotations = (service: CoreService): Asynchronous<QuotationsOperations> => ({
  listQuotations: tenantQuery(service, listQuotations),
  getQuotation: storeRead(service, (store, tenantId, quotationId: string) =>
    own(store.getQuotationById(quotationId), tenantId),
  ),
  async createQuotation(request) {
    return createQuotation(service.requireContext(), {
      ...(await signedWithSeries(service, confirmed(service, request, 'priceAuthorizedBy'))),
      locationId: service.requireBoundLocation(),
    });
  },
  updateQuotation: (request) => command(service, updateQuotation)(confirmed(service, request, 'priceAuthorizedBy')),
  markQuotationSent: idCommand(service, 'quotationId', markQuotationSent),
  acceptQuotation: async (quotationId) =>
    acceptQuotation(service.requireContext(), await signed(service, { quotationId, by: 'business' as const })),
  cancelQuotation: async (quotationId, reason) =>
    cancelQuotation(service.requireContext(), await signed(service, { quotationId, reason })),
  async enlaceDeCotizacion(quotationId) {
    const { publicToken } = await getQuotation(service.requireContext(), service.actor, quotationId);
    // The backend shows the quotation. Without one, the customer would get an address that leads nowhere.
    const { connection } = service.sync;
    if (!connection) throw new Error('Para el enlace hace falta el facturador enlazado.');
    return enlacePublicoDeCotizacion(connection.baseUrl, publicToken);
  },
});
