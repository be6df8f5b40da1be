import type { Asynchronous } from '../../../../core/types/operations/form';
import type { MasterOperations } from '../../../../core/types/operations/master';
import { estadoMaestroLocal, lookupMasterProduct, searchMasterProducts } from '../../master-catalogue/master-lookup';
import type { CoreService } from '../core-service';
import { ofTerminal } from '../forms';

export const master = (service: CoreService): Asynchronous<MasterOperations> => ({
  lookupMasterProduct: ofTerminal(service, lookupMasterProduct),
  searchMasterProducts: ofTerminal(service, searchMasterProducts),
  estadoMaestroLocal: ofTerminal(service, estadoMaestroLocal),
});
