import { type CashOperations, cashOperations } from './cash';
import { type CatalogueOperations, catalogueOperations } from './catalogue';
import { type CountsOperations, countsOperations } from './counts';
import { type CustomersOperations, customersOperations } from './customers';
import { type FiscalOperations, fiscalOperations } from './fiscal';
import type { Asynchronous } from './form';
import { type InventoryOperations, inventoryOperations } from './inventory';
import { type MasterOperations, masterOperations } from './master';
import { type NotificationsOperations, notificationsOperations } from './notifications';
import { type PayablesOperations, payablesOperations } from './payables';
import { type PlacesOperations, placesOperations } from './places';
import { type PracticeOperations, practiceOperations } from './practice';
import { type PricingOperations, pricingOperations } from './pricing';
import { type PurchasingOperations, purchasingOperations } from './purchasing';
import { type QuotationsOperations, quotationsOperations } from './quotations';
import { type ReceiptsOperations, receiptsOperations } from './receipts';
import { type ReportsOperations, reportsOperations } from './reports';
import { type RestockOperations, restockOperations } from './restock';
import { type ReturnsOperations, returnsOperations } from './returns';
import { type SalesOperations, salesOperations } from './sales';
import { type SettingsOperations, settingsOperations } from './settings';
import { type SuppliersOperations, suppliersOperations } from './suppliers';
import { type TerminalOperations, terminalOperations } from './terminal';
import { type TransfersOperations, transfersOperations } from './transfers';
import { type WorkersOperations, workersOperations } from './workers';

/** Every operation that the window can ask of the core, by name. */
export interface Operations
  extends TerminalOperations,
    WorkersOperations,
    SettingsOperations,
    CatalogueOperations,
    PricingOperations,
    CustomersOperations,
    CashOperations,
    SalesOperations,
    QuotationsOperations,
    PlacesOperations,
    PurchasingOperations,
    SuppliersOperations,
    CountsOperations,
    TransfersOperations,
    ReceiptsOperations,
    RestockOperations,
    FiscalOperations,
    MasterOperations,
    PayablesOperations,
    ReturnsOperations,
    ReportsOperations,
    InventoryOperations,
    NotificationsOperations,
    PracticeOperations {}

/** How each operation's arguments travel; the channels and the window's store are made from this table. */
export const OPERATIONS = {
  ...terminalOperations,
  ...workersOperations,
  ...settingsOperations,
  ...catalogueOperations,
  ...pricingOperations,
  ...customersOperations,
  ...cashOperations,
  ...salesOperations,
  ...quotationsOperations,
  ...placesOperations,
  ...purchasingOperations,
  ...suppliersOperations,
  ...countsOperations,
  ...transfersOperations,
  ...receiptsOperations,
  ...restockOperations,
  ...fiscalOperations,
  ...masterOperations,
  ...payablesOperations,
  ...returnsOperations,
  ...reportsOperations,
  ...inventoryOperations,
  ...notificationsOperations,
  ...practiceOperations,
} as const;

export type OperationName = keyof Operations;

export type CoreOperations = Asynchronous<Operations>;

export { pack, unpack } from './form';
