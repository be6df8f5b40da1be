import { resolveFiscalSeries } from '../../../../core/domain/document-numbers';
import type { FiscalOperations } from '../../../../core/types/operations/fiscal';
import type { Asynchronous } from '../../../../core/types/operations/form';
import { registrarDepositoDetraccion } from '../../../../core/use-cases/documents/detracciones';
import { logoDelNegocio } from '../../sync/business-logo';
import { abrirPortalFiscal } from '../../sync/fiscal-portal';
import { consultarDniFiscal, consultarRucFiscal } from '../../sync/official-names';
import { yapeClient } from '../../sync/yape-api';
import type { CoreService } from '../core-service';
import { command, heavyTenantQuery, ofTerminal } from '../forms';

export const fiscal = (service: CoreService): Asynchronous<FiscalOperations> => ({
  listFiscalEstablecimientos: () => service.sync.fiscal.listEstablishments(),
  listSeriesFiscales: () => service.sync.fiscal.listSeries(),
  // Only the company's backend can issue these documents.
  fiscalInvoicingEnabled: async () => (service.sync.connection ? service.sync.fiscal.invoicingEnabled : false),
  fiscalPortalUrl: async () => service.sync.fiscal.portalUrl,
  async fiscalTerminalNumbers(tipo) {
    const config = await service.requireContext().tenantConfigStore.getByTenantId(service.tenantId);
    const kinds = tipo === 'boleta' || tipo === 'factura' ? ([tipo] as const) : (['boleta', 'factura'] as const);
    return kinds.some((kind) => resolveFiscalSeries(config?.emissionPoints, service.terminalId, kind) !== undefined);
  },
  abrirPortalFiscal: ofTerminal(service, abrirPortalFiscal),
  consultarRucFiscal: (ruc) => consultarRucFiscal(service.sync.connection, ruc),
  consultarDniFiscal: (dni) => consultarDniFiscal(service.sync.connection, dni),
  logoDelNegocio: ofTerminal(service, logoDelNegocio),
  tablasDeDetraccion: async () => service.sync.fiscal.tablasDeDetraccion(),
  listarDetracciones: heavyTenantQuery(service, 'listarDetracciones'),
  registrarDepositoDetraccion: command(service, registrarDepositoDetraccion),
  ...yapeClient(service),
});
