import { DEFAULT_LAYAWAY_DAYS } from '../domain/commitments';
import { DETRACTION_METHOD, DETRACTION_METHOD_DEF, esLineaDeServicio } from '../domain/detraccion';
import { DomainError } from '../domain/domain-error';
import { assertSitesExist } from '../domain/line-transfers';
import { buildPriceOverrideNotification } from '../domain/notifications';
import { isInvoicingOnly } from '../domain/operation-mode';
import { creditChargeOfSale, creditMethodCodes } from '../domain/receivables';
import { requireMinimumRole, requireSell } from '../domain/roles';
import { roundMoney } from '../domain/rounding';
import { addPaymentToSaleModel, paymentParts } from '../domain/sale-model';
import { STORE_CREDIT_METHOD, STORE_CREDIT_METHOD_DEF } from '../domain/store-credit';
import type { CoreContext } from '../types/context';
import type { AddPaymentCommand } from '../types/sale-commands';
import type { SaleAdvance, SalePayment, SaleReadModel } from '../types/sales';
import type { PaymentMethod, TenantConfig } from '../types/tenant-config';
import { asignarNumeroFiscal, emitDocumentNumber } from './document-numbers';
import { record, runCommand } from './frame';
import { ensureLineTransfers } from './line-transfers';
import { raiseNotification } from './notifications';
import { convertirCotizacion } from './quotations';
import { customerDebt } from './receivables';
import { findSale, lockSale, saleEvent } from './sale-records';
import { emitSaleStockOutEvents, planSaleStockOut, type SaleStockOutPlan } from './stock-out';
import { buildStoreCreditMovement, getStoreCreditBalance } from './store-credit';
import { storedConfig } from './tenant-config';
import { stampYape } from './yape-payments';

/**
 * Takes money for a sale. The payment that reaches the total hands over the goods and numbers the documents; an earlier
 * one makes the sale a layaway.
 */
export function addPaymentToSale(core: CoreContext, command: AddPaymentCommand): Promise<SaleReadModel> {
  return runCommand(core, 'sale.add_payment', command, async () => {
    const { actor, terminalId, terminalSeries, saleId, sinComprobante } = command;
    const { tenantId } = actor;
    const store = core.readModelStore;
    requireSell(actor);
    const config = await storedConfig(core, tenantId);
    await lockSale(core, actor, saleId);
    const sale = await findSale(core, actor, saleId);
    const sessionId = await openTill(core, command, config);

    const now = core.clock.nowISO();
    const stamped = await stampYape(core, actor, config, sale.locationId, command.payment, now);
    const payment: SalePayment = { ...stamped, at: now, ...(sessionId && { sessionId }) };
    const storeCredit = await storeCreditSpent(core, sale, payment);
    const methods = [...config.paymentMethods];
    if (storeCredit) methods.push(STORE_CREDIT_METHOD_DEF);
    if (depositsDetraction(sale, payment)) methods.push(DETRACTION_METHOD_DEF);
    const charged = addPaymentToSaleModel(sale, payment, config.paymentPolicy, methods);
    const isPaid = charged.status === 'paid';

    const creditCodes = creditMethodCodes(config.paymentMethods);
    const newCredit = roundMoney(creditChargeOfSale(charged, creditCodes) - creditChargeOfSale(sale, creditCodes));
    const creditOverride = await passesCreditLimit(core, command, sale, newCredit, config.paymentMethods);

    const handover = isPaid && !isInvoicingOnly(config) ? await handOver(core, command, charged, config) : undefined;
    const document =
      isPaid && !sale.documentNumber ? await emitDocumentNumber(core, tenantId, 'sale', terminalSeries) : undefined;
    const money = roundMoney(payment.amount - newCredit);
    const layaway = !isPaid && money > 0 ? await layAway(core, command, charged, money, payment, config) : undefined;
    const closed: SaleReadModel = {
      ...charged,
      ...handover?.changes,
      ...(document && { documentNumber: document.number }),
      ...layaway?.changes,
      ...customerOnInvoice(charged, command),
    };
    const numbered =
      isPaid && !sinComprobante ? await asignarNumeroFiscal(core, tenantId, terminalId, closed) : undefined;
    const saved: SaleReadModel = {
      ...closed,
      ...(isPaid && sinComprobante && { fiscalOptOut: true }),
      ...(numbered && { fiscal: numbered.fiscal }),
    };

    const added = saleEvent(core, command, saleId, 'SalePaymentAdded', {
      sale: saved,
      documentSeq: document?.sequence,
      advanceSeq: layaway?.advanceSeq,
      fiscalSeq: numbered?.secuencia ?? layaway?.fiscalSeq,
      ...(creditOverride && { creditOverride }),
    });
    const consumed =
      storeCredit &&
      buildStoreCreditMovement(core, command, {
        ...storeCredit,
        type: 'consumed',
        saleId,
        note: `Pago venta ${saved.documentNumber ?? saleId}`,
      });
    await record(core, consumed ? [added, consumed.event] : [added], async () => {
      await store.saveSale(saved);
      if (consumed) await store.saveStoreCreditMovement(consumed.movement);
    });
    if (handover?.plan) await emitSaleStockOutEvents(core, command, saved, handover.plan);
    if (isPaid) {
      if (saved.quotationId) await convertirCotizacion(core, actor, terminalId, saved.quotationId, saleId);
      await raiseNotification(core, actor, terminalId, buildPriceOverrideNotification(tenantId, saved, now));
    }
    return saved;
  });
}

/** The cash session that answers for the money; a business that only invoices keeps none. */
async function openTill(core: CoreContext, { actor, terminalId }: AddPaymentCommand, config: TenantConfig) {
  if (isInvoicingOnly(config)) return undefined;
  const session = await core.readModelStore.findOpenCashSessionByTerminal(actor.tenantId, terminalId);
  if (!session) throw new DomainError('Para cobrar hay que abrir la caja primero.');
  return session.sessionId;
}

const amountBy = (methodCode: string, payment: SalePayment) =>
  roundMoney(
    paymentParts(payment)
      .filter((part) => part.methodCode === methodCode)
      .reduce((sum, { amount }) => sum + amount, 0),
  );

/** Money that the shop owed the customer, or whoever presents a voucher. */
async function storeCreditSpent(core: CoreContext, sale: SaleReadModel, payment: SalePayment) {
  const amount = amountBy(STORE_CREDIT_METHOD, payment);
  if (amount <= 0) return undefined;
  const voucherCode = payment.storeCreditVoucher;
  const ownerId = voucherCode || sale.customerId;
  if (!ownerId) {
    throw new DomainError('Para pagar con saldo a favor, elige un cliente o ingresa el código del vale.');
  }
  const balance = await getStoreCreditBalance(core, sale.tenantId, ownerId);
  if (amount > balance) {
    throw new DomainError(`El saldo a favor (S/ ${balance.toFixed(2)}) no cubre el monto (S/ ${amount.toFixed(2)}).`);
  }
  return { customerId: ownerId, voucherCode, amount };
}

/** Whether the payment states what the buyer deposits at the Banco de la Nación: the whole of it, once. */
function depositsDetraction({ detraction, payments }: SaleReadModel, payment: SalePayment) {
  const amount = amountBy(DETRACTION_METHOD, payment);
  if (amount <= 0) return false;
  if (!detraction) throw new DomainError('Esta venta no tiene detracción.');
  if (Math.abs(amount - detraction.monto) > 0.009) {
    throw new DomainError(`La detracción de esta factura es S/ ${detraction.monto.toFixed(2)}.`);
  }
  if (payments.some((earlier) => amountBy(DETRACTION_METHOD, earlier) > 0)) {
    throw new DomainError('La detracción de esta factura ya está registrada.');
  }
  return true;
}

/** True when an administrator lets the customer owe more than their limit. */
async function passesCreditLimit(
  core: CoreContext,
  { actor, creditOverride }: AddPaymentCommand,
  { customerId }: SaleReadModel,
  newCredit: number,
  methods: readonly PaymentMethod[],
) {
  if (newCredit <= 0 || !customerId) return false;
  const limit = (await core.readModelStore.getCustomerById(customerId))?.creditLimit ?? 0;
  if (limit <= 0) return false;
  // With what earlier payments of this sale left on credit.
  const debt = await customerDebt(core, actor.tenantId, customerId, methods);
  if (roundMoney(debt + newCredit) <= limit) return false;
  if (!creditOverride) {
    const available = Math.max(0, limit - debt).toFixed(2);
    throw new DomainError(
      `La venta a crédito supera el límite del cliente: disponible S/ ${available} de S/ ${limit.toFixed(2)} (deuda actual S/ ${debt.toFixed(2)}).`,
    );
  }
  requireMinimumRole(actor, 'admin');
  return true;
}

/** What of a paid sale leaves at once and what the customer collects later. */
async function handOver(
  core: CoreContext,
  command: AddPaymentCommand,
  sale: SaleReadModel,
  tenantConfig: TenantConfig,
) {
  const locations = await core.readModelStore.listLocations(sale.tenantId, true);
  assertSitesExist(sale, locations);
  const { transferIds, lineasEnTransito } = await ensureLineTransfers(core, command, sale, tenantConfig, locations);

  const allLater = tenantConfig.saleDeliveryMode === 'staged' || command.entregaDiferida;
  const goods = [...sale.items.entries()].filter(([, line]) => line.baseQuantity > 0 && !esLineaDeServicio(line));
  const leaving = goods.filter(([index, line]) => !allLater && !line.entregaDiferida && !lineasEnTransito.has(index));
  const quantities = new Map(leaving.map(([index, line]) => [index, line.baseQuantity]));
  const plan: SaleStockOutPlan | undefined =
    leaving.length > 0
      ? await planSaleStockOut(core, command, { tenantConfig, sale, quantities, locations })
      : undefined;

  const changes: Partial<SaleReadModel> = plan
    ? { items: plan.items, costOfGoodsSold: plan.costOfGoodsSold }
    : { items: sale.items };
  if (transferIds.length > 0) changes.transferIds = transferIds;
  if (leaving.length < goods.length) {
    const owed = new Set(goods.filter(([index]) => !quantities.has(index)).map(([index]) => index));
    changes.deliveryStatus = leaving.length > 0 ? 'partial' : 'pending';
    changes.items = changes.items?.map((line, index) =>
      owed.has(index) ? line : { ...line, deliveredQuantity: line.baseQuantity },
    );
  }
  return { plan, changes };
}

/** Money on a sale that stays open: from now on its goods are held for the customer. */
async function layAway(
  core: CoreContext,
  { actor, terminalId, terminalSeries, sinComprobante, layawayDays }: AddPaymentCommand,
  sale: SaleReadModel,
  amount: number,
  { at, sessionId }: SalePayment,
  config: TenantConfig,
) {
  const { tenantId, userId } = actor;
  const days = layawayDays !== undefined && layawayDays >= 0 ? Math.trunc(layawayDays) : undefined;
  const { number, sequence } = await emitDocumentNumber(core, tenantId, 'sale_advance', terminalSeries);
  const { customerSnapshot } = sale;
  const numbered = sinComprobante
    ? undefined
    : await asignarNumeroFiscal(core, tenantId, terminalId, { customerSnapshot });
  const advance: SaleAdvance = {
    advanceId: core.idGenerator.nextId(),
    documentNumber: number,
    amount,
    at,
    by: userId,
    ...(sessionId && { sessionId }),
    ...(numbered && { fiscal: numbered.fiscal }),
  };
  const changes: Partial<SaleReadModel> = {
    advances: [...(sale.advances ?? []), advance],
    layawayDays: sale.layawayDays ?? days ?? config.layawayDays ?? DEFAULT_LAYAWAY_DAYS,
  };
  return { changes, advanceSeq: sequence, fiscalSeq: numbered?.secuencia };
}

/** The addresses that the buyer asks to see on the document. */
function customerOnInvoice(
  { customerSnapshot }: SaleReadModel,
  { customerAddress, deliveryLocation }: AddPaymentCommand,
): Pick<SaleReadModel, 'customerSnapshot'> {
  if (!customerSnapshot || (customerAddress === undefined && deliveryLocation === undefined)) return {};
  const changed = { ...customerSnapshot };
  if (customerAddress !== undefined) changed.address = customerAddress.trim() || undefined;
  if (deliveryLocation !== undefined) changed.deliveryLocation = deliveryLocation ?? undefined;
  return { customerSnapshot: changed };
}
