import type { CoreOperations } from '../../../../core/types/operations';
import type { CoreService } from '../core-service';
import { cash } from './cash';
import { catalogue } from './catalogue';
import { counts } from './counts';
import { customers } from './customers';
import { fiscal } from './fiscal';
import { inventory } from './inventory';
import { master } from './master';
import { notifications } from './notifications';
import { payables } from './payables';
import { places } from './places';
import { practice } from './practice';
import { pricing } from './pricing';
import { purchasing } from './purchasing';
import { quotations } from './quotations';
import { receipts } from './receipts';
import { reports } from './reports';
import { restock } from './restock';
import { returns } from './returns';
import { sales } from './sales';
import { settings } from './settings';
import { suppliers } from './suppliers';
import { terminal } from './terminal';
import { transfers } from './transfers';
import { workers } from './workers';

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
