import type { CoreOperations } from '../../../core/types/operations';
import type { CoreService } from './core-service';
import { cash } from './operations/cash';
import { catalogue } from './operations/catalogue';
import { counts } from './operations/counts';
import { customers } from './operations/customers';
import { fiscal } from './operations/fiscal';
import { inventory } from './operations/inventory';
import { master } from './operations/master';
import { notifications } from './operations/notifications';
import { payables } from './operations/payables';
import { places } from './operations/places';
import { practice } from './operations/practice';
import { pricing } from './operations/pricing';
import { purchasing } from './operations/purchasing';
import { quotations } from './operations/quotations';
import { receipts } from './operations/receipts';
import { reports } from './operations/reports';
import { restock } from './operations/restock';
import { returns } from './operations/returns';
import { sales } from './operations/sales';
import { settings } from './operations/settings';
import { suppliers } from './operations/suppliers';
import { terminal } from './operations/terminal';
import { transfers } from './operations/transfers';
import { workers } from './operations/workers';

/** Everything that the window can ask of this terminal. */
export const coreOperations = (service: CoreService): CoreOperations => ({
  ...terminal(service),
  ...workers(service),
  ...settings(service),
  ...catalogue(service),
  ...pricing(service),
  ...customers(service),
  ...cash(service),
  ...sales(service),
  ...quotations(service),
  ...places(service),
  ...purchasing(service),
  ...suppliers(service),
  ...counts(service),
  ...transfers(service),
  ...receipts(service),
  ...restock(service),
  ...fiscal(service),
  ...master(service),
  ...payables(service),
  ...returns(service),
  ...reports(service),
  ...inventory(service),
  ...notifications(service),
  ...practice(service),
});
