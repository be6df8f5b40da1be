/**
 * What a command can change, as the events name it (`aggregateType`). A screen names those that it shows, and is
 * reloaded when they change: `useReload(load, { areas: ['customer', 'sale'] })`. No event can be written about anything
 * that isn't listed here.
 */
export const AREAS = [
  /** Sales from the cart to the last delivery: held ones, layaways, payments, fiscal numbers. */
  'sale',
  /** Customers' returns and their credit notes. */
  'sale_return',
  'quotation',
  /** Customers, what they pay on account and their store credit. */
  'customer',
  /** Shifts at the till and the money moved by hand. */
  'cash_session',

  'product',
  'category',
  'attribute',
  'price_list',
  'promotion',

  /** Every movement of goods, whatever document it comes from: balances, lots, series, kardex. */
  'inventory',
  'adjustment',
  'inventory_take',
  'transfer',
  /** Runs that calculate the cost of sales again. */
  'revaluation',

  /** Suppliers, what they are paid and their credit notes. */
  'supplier',
  'purchase_order',
  /** Receptions. */
  'purchase',
  'supplier_invoice',
  'supplier_return',
  'landed_cost',
  'consignment',
  'reorder_rule',
  'reorder_draft',

  /** Warehouses and other places of goods. Also raised when this till moves to another place or company. */
  'location',
  /** Shops, with what their shelves hold and who fills them. */
  'site',
  'inter_site_settlement',

  /** The company's settings. Screens read them from `useTenantConfig`, which always holds the newest. */
  'tenant',
  /** The workers' hours. */
  'work_session',
  'notification',
] as const;

export type Area = (typeof AREAS)[number];

/** How often each area has changed since the terminal started. An area that is missing hasn't changed. */
export type AreaVersions = { readonly [Name in Area]?: number };
