import { awaitedThere } from '../../domain/stock/negative-sales';
import type { FocusedReads, SaleFilter, SalesRecords } from '../../types/read-model-store';
import { SET_ASIDE, WITHOUT_STOCK } from './conditions';
import { instantText, jsonText } from './kinds';
import { codedRecords, records } from './records';
import type { Statements } from './statements';
import * as tables from './tables/sales';

type QuickReads = Pick<
  FocusedReads,
  | 'listSalesAwaitingStock'
  | 'listOpenSales'
  | 'listVoidedSales'
  | 'listLatestSales'
  | 'listSalesBetween'
  | 'listChargesByMethod'
  | 'listSaleReturnsBetween'
  | 'listSaleReturnsAppliedToSale'
  | 'listCustomerPaymentsByCashSession'
>;

export function salesRecords(sql: Statements): SalesRecords & QuickReads {
  const sales = records(sql, tables.sales);
  const returns = records(sql, tables.saleReturns);
  const quotations = records(sql, tables.quotations);
  const customers = codedRecords(sql, tables.customers);

  function findSales(tenantId: string, filter: SaleFilter) {
    switch (filter.tipo) {
      case 'apartan':
        return sales.select(`tenant_id = $1 AND ${SET_ASIDE} ORDER BY created_at`, tenantId);
      case 'cliente':
        return sales.select('tenant_id = $1 AND customer_id = $2 ORDER BY created_at', tenantId, filter.customerId);
      case 'provisional':
        return sales.select(
          `tenant_id = $1 AND (location_id = $2 OR items @> CAST($3 AS jsonb)) AND ${WITHOUT_STOCK} ORDER BY created_at`,
          tenantId,
          filter.locationId,
          jsonText([{ provisionalLocationId: filter.locationId }]),
        );
    }
  }

  return {
    ...cashRecords(sql),
    ...customerMoney(sql),

    saveSale: sales.save,
    getSaleById: sales.get,
    listSales: sales.list('created_at'),
    findSales,
    findSalesByTerminal: sales.where('tenant_id = $1 AND terminal_id = $2 ORDER BY created_at'),
    findSalesByCashSession: (tenantId, sessionId) =>
      sales.select(
        'tenant_id = $1 AND payments @> CAST($2 AS jsonb) ORDER BY created_at',
        tenantId,
        jsonText([{ sessionId }]),
      ),
    listSalesAwaitingStock: async (tenantId, productId, locationId) =>
      (await findSales(tenantId, { tipo: 'provisional', locationId })).filter((sale) =>
        sale.items.some((line) => awaitedThere(sale, line, productId, locationId) > 0),
      ),
    listOpenSales: sales.where("tenant_id = $1 AND status = 'open' ORDER BY created_at"),
    listVoidedSales: sales.where("tenant_id = $1 AND status = 'voided' ORDER BY created_at"),
    listLatestSales: (tenantId, limit, status) =>
      status
        ? sales.select('tenant_id = $1 AND status = $2 ORDER BY created_at DESC LIMIT $3', tenantId, status, limit)
        : sales.select('tenant_id = $1 ORDER BY created_at DESC LIMIT $2', tenantId, limit),
    /** The money may be one part of a divided payment. */
    listChargesByMethod: async (tenantId, methodCodes) => {
      const ways = methodCodes.flatMap((methodCode) => [[{ methodCode }], [{ splits: [{ methodCode }] }]]);
      const charges = await sales.select(
        `tenant_id = $1 AND customer_id > '' AND payments @> ANY(CAST($2::text[] AS jsonb[])) ORDER BY created_at`,
        tenantId,
        ways.map(jsonText),
      );
      return charges.map(({ items: _, ...charge }) => charge);
    },
    listSalesBetween: (tenantId, from, to = '9999') =>
      sales.select('tenant_id = $1 AND created_at >= $2 AND created_at < $3 ORDER BY created_at', tenantId, from, to),

    saveSaleReturn: returns.save,
    getSaleReturnById: returns.get,
    listSaleReturns: returns.list('created_at'),
    listSaleReturnsByOriginalSale: returns.where('tenant_id = $1 AND original_sale_id = $2 ORDER BY created_at'),
    listSaleReturnsBetween: (tenantId, from, to = '9999') =>
      returns.select('tenant_id = $1 AND created_at >= $2 AND created_at < $3 ORDER BY created_at', tenantId, from, to),
    listSaleReturnsAppliedToSale: returns.where(
      `tenant_id = $1 AND (refund -> 'extra' ->> 'aplicadoAVenta') = $2 ORDER BY created_at`,
    ),

    saveQuotation: quotations.save,
    getQuotationById: quotations.get,
    getQuotationByToken: (publicToken) => quotations.first('public_token = $1', publicToken),
    listQuotations: quotations.list('created_at DESC'),

    saveCustomer: customers.save,
    getCustomerById: customers.get,
    getCustomerByCode: customers.getByCode,
    listCustomers: customers.listActive,
  };
}

function cashRecords(sql: Statements) {
  const sessions = records(sql, tables.cashSessions);
  const movements = records(sql, tables.cashMovements);
  const removals = records(sql, tables.cartRemovals);

  return {
    saveCashSession: sessions.save,
    getCashSessionById: sessions.get,
    findOpenCashSessionByTerminal: (tenantId: string, terminalId: string) =>
      sessions.first(
        "tenant_id = $1 AND terminal_id = $2 AND status = 'open' ORDER BY opened_at DESC",
        tenantId,
        terminalId,
      ),
    listClosedCashSessions: sessions.where<[tenantId: string]>(
      "tenant_id = $1 AND status = 'closed' ORDER BY closed_at DESC NULLS LAST",
    ),
    listCashSessionsSince: sessions.where<[tenantId: string, since: string]>(
      "tenant_id = $1 AND (status = 'open' OR closed_at >= $2) ORDER BY opened_at",
    ),

    saveCashMovement: movements.save,
    listCashMovementsBySession: movements.where<[tenantId: string, sessionId: string]>(
      'tenant_id = $1 AND session_id = $2 ORDER BY created_at',
    ),
    listCashMovementsByConcept: movements.where<[tenantId: string, concept: string]>(
      `tenant_id = $1 AND (model_json ->> 'concept') = $2 ORDER BY created_at`,
    ),

    saveCartRemoval: removals.save,
    listCartRemovals: (tenantId: string, from = '', to = '9999') =>
      removals.select(
        'tenant_id = $1 AND at >= $2 AND at < $3 ORDER BY at',
        tenantId,
        from && instantText(from),
        to === '9999' ? to : instantText(to),
      ),
  };
}

/** Collections and store credit. */
function customerMoney(sql: Statements) {
  const payments = records(sql, tables.customerPayments);
  const credits = records(sql, tables.storeCreditMovements);

  return {
    saveCustomerPayment: payments.save,
    listCustomerPayments: payments.listOf('customer_id'),
    listCustomerPaymentsByCashSession: payments.where<[tenantId: string, sessionId: string]>(
      `tenant_id = $1 AND (model_json ->> 'sessionId') = $2 ORDER BY created_at`,
    ),
    saveStoreCreditMovement: credits.save,
    listStoreCreditMovements: credits.listOf('customer_id'),
  };
}
