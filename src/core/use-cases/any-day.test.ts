import fc from 'fast-check';
import { expect, it } from 'vitest';
import { libroDelCliente } from '../domain/accounts/account-ledger';
import { addDays, utcToZonedDay, zonedDayStartUtc } from '../domain/calendar';
import { expectedCash } from '../domain/cash/cash-breakdown';
import { creditOf, returnedByLine } from '../domain/documents/sale-returns';
import { STORE_CREDIT_METHOD } from '../domain/documents/store-credit';
import { roundMoney, roundQuantity, sumMoney } from '../domain/rounding';
import { paidBy, paidSoFar } from '../domain/sales/sale-model';
import { promotion } from '../testing/promotions';
import { cart, stockProduct, units } from '../testing/selling';
import { createTestShop, type TestShop } from '../testing/shop';
import type { MethodAmount } from '../types/cash';
import type { PaymentInput, SaleLineInput, SalePayment, SaleReadModel } from '../types/sales';
import {
  getCustomerStatement,
  listCustomerAging,
  listCustomerBalances,
  recordCustomerPayment,
} from './accounts/receivables';
import { listOpenCashSessionsOverview } from './cash/cash-ledger';
import { addCashMovement } from './cash/cash-movements';
import { closeCashSession, openCashSession } from './cash/cash-sessions';
import { getEnvasesEnLaCalle } from './cash/containers';
import { getVentasDelDia } from './cash/ventas-del-dia';
import { createCustomer } from './documents/customers';
import { createQuotation, markQuotationSent } from './documents/quotations';
import { devolverVenta } from './documents/returns';
import { getStoreCreditBalance, listStoreCreditBalances } from './documents/store-credit';
import { getComprobantesReport } from './reports/fiscal-report';
import { getProfitability } from './reports/profitability';
import { addPaymentToSale } from './sales/add-payment';
import { corregirVenta } from './sales/corregir-venta';
import { correctSalePaymentMethod } from './sales/payment-method-correction';
import { priceSaleDraft } from './sales/sale-pricing';
import { createSale, updateOpenSaleItems } from './sales/sales';
import { voidSale } from './sales/void-sale';

const GOODS = ['arroz', 'queso', 'clavo'] as const;

/**
 * One thing that somebody does at the till. `pick` chooses one of the existing sales and `share` a part of an amount or
 * a quantity, both from 0 up to 1.
 */
interface Step {
  what: (typeof STEPS)[number];
  lines: { productId: (typeof GOODS)[number]; quantity: number }[];
  customer: boolean;
  pick: number;
  share: number;
  /** How many hours pass before it. */
  hours: number;
}
const STEPS = [
  ...(['cash', 'card', 'credit', 'mixed', 'voucher', 'quotation', 'held'] as const),
  ...(['layaway', 'rest', 'collect', 'return', 'correct', 'void', 'shift'] as const),
  ...(['own credit', 'take out', 'put in', 'other method'] as const),
];
const fraction = fc.integer({ min: 0, max: 999 }).map((thousandths) => thousandths / 1000);
const step: fc.Arbitrary<Step> = fc.record({
  what: fc.constantFrom(...STEPS),
  lines: fc.array(fc.record({ productId: fc.constantFrom(...GOODS), quantity: fc.integer({ min: 1, max: 40 }) }), {
    minLength: 1,
    maxLength: 3,
  }),
  customer: fc.boolean(),
  pick: fraction,
  share: fraction,
  hours: fc.constantFrom(0, 0, 1, 7),
});

const HOUR = 3_60_000;

async function openShop(salePricesIncludeIgv: boolean) {
  const fiscalSeries = { boleta: 'B001', ncBoleta: 'BC01' };
  const emissionPoints = [{ series: 1, label: 'Caja', terminalId: 'till-1', fiscalSeries }];
  const config = { paymentPolicy: 'partial_allowed' as const, salePricesIncludeIgv, emissionPoints };
  // 17:00 in Peru. Two hours later it is already the next day in UTC, but not in the shop.
  let now = Date.UTC(2026, 0, 31, 22);
  const pass = (hours: number) => {
    now += hours * HOUR;
  };
  const shop = await createTestShop({ config, clock: { nowISO: () => new Date(now++).toISOString() } });
  const { tenantId, readModelStore: store } = shop;
  await stockProduct(shop, 'arroz', 1e6);
  // Exempt from IGV.
  await stockProduct(shop, 'queso', 1e6, {
    defaultTaxRate: 0,
    taxAffectation: 'exonerado',
    presentations: [{ unitCode: 'NIU', conversionFactor: 1, salePrice: 3.35 }],
    priceTiers: [{ unitCode: 'NIU', minBaseQuantity: 12, salePrice: 3.1 }],
  });
  // Sold by the gram.
  await stockProduct(shop, 'clavo', 1e6, {
    presentations: [{ unitCode: 'NIU', conversionFactor: 1, salePrice: 0.015 }],
  });
  const always = { tenantId, startsAt: '2020-01-01T05:00:00.000Z', endsAt: '2099-01-01T05:00:00.000Z' };
  const offers = [
    promotion({ ...always, promotionId: 'capped', scope: 'products', productIds: ['arroz'], value: 13, maxUnits: 70 }),
    promotion({ ...always, promotionId: 'gram', scope: 'products', productIds: ['clavo'], value: 10 }),
    promotion({ ...always, promotionId: 'order', value: 7, minOrderTotal: 200 }),
    promotion({
      ...always,
      promotionId: 'combo',
      benefit: 'bundle_price',
      value: 9,
      bundleItems: [{ productId: 'queso', quantity: 3 }],
    }),
  ];
  for (const offer of offers) await store.savePromotion(offer);
  const list = { tenantId, priceListId: 'socios', code: 'SOC', name: 'Socios', adjustmentPct: -6.5, items: [] };
  await store.savePriceList({ ...list, active: true, createdAt: '', updatedAt: '' });
  const { customerId } = await createCustomer(shop, { ...shop.as('admin'), code: 'ANA', name: 'Ana' });
  const ana = await store.getCustomerById(customerId);
  if (ana) await store.saveCustomer({ ...ana, priceListId: 'socios' });
  return { shop, customerId, pass };
}

/** One till on one day: it does what the steps say and keeps count of the cash in its drawer. */
class Day {
  cash = 1e6;
  /**
   * Sales that were voided after their shift had closed: the money to hand back, and what that shift's figures still
   * count.
   */
  toHandBack = 0;
  stillCounted = 0;
  /** What was put into the drawer for other reasons than a sale, less what was taken out. */
  moved = 0;
  /** The part of `moved` that customers left as a deposit for bottles. */
  deposits = 0;
  /** What the shop kept as a fee when goods came back. */
  fees = 0;
  sessionId = '';
  private readonly supervisor;

  constructor(
    readonly shop: TestShop,
    readonly ana: string,
  ) {
    this.supervisor = { ...shop.as('supervisor'), terminalSeries: '01' };
  }

  sales = () => this.shop.readModelStore.listSales('shop');

  private async choose(pick: number, fits: (sale: SaleReadModel) => boolean) {
    const found = (await this.sales()).filter(fits).sort((one, other) => (one.saleId < other.saleId ? -1 : 1));
    return found[Math.floor(pick * found.length)];
  }

  /** The lines at the prices that the till shows. */
  private async priced({ lines }: Step, customerId?: string): Promise<SaleLineInput[]> {
    const config = await this.shop.configure({});
    const items = lines.map(({ productId, quantity }) =>
      units(productId, productId === 'clavo' ? quantity * 25 : quantity, {
        unitPrice: 1e6,
        taxRate: productId === 'queso' ? 0 : 0.18,
      }),
    );
    const draft = cart(this.shop, items, { ...this.shop.as('admin'), customerId });
    const { sale } = await priceSaleDraft(this.shop, config, 'shown', draft);
    return items.map((item, index) => ({ ...item, unitPrice: sale.items[index]?.listUnitPrice ?? 0 }));
  }

  private pay(saleId: string, payment: PaymentInput) {
    const parts = payment.splits ?? [payment];
    this.cash += parts.filter(({ methodCode }) => methodCode === 'cash').reduce((sum, { amount }) => sum + amount, 0);
    return addPaymentToSale(this.shop, { ...this.supervisor, saleId, payment });
  }

  private async voucher(amount: number) {
    for (const { ownerId, voucherCode, balance } of await listStoreCreditBalances(this.shop, 'shop')) {
      if (voucherCode) return { storeCreditVoucher: ownerId, amount: Math.min(balance, amount) };
    }
    return undefined;
  }

  private async paymentFor({ what, share }: Step, total: number): Promise<PaymentInput> {
    const reference = 'op 1';
    const part = roundMoney(total * share);
    const mixed = (methodCode: string, amount: number, more = {}): PaymentInput => ({
      methodCode: 'mixed',
      amount: total,
      splits: [
        { methodCode, amount, reference },
        { methodCode: 'cash', amount: roundMoney(total - amount) },
      ].filter((one) => one.amount > 0),
      ...more,
    });
    if (what === 'card' || what === 'credit') return { methodCode: what, amount: total, reference };
    if (what === 'mixed') return mixed('card', part);
    if (what === 'own credit') {
      const owned = await getStoreCreditBalance(this.shop, 'shop', this.ana);
      return mixed(STORE_CREDIT_METHOD, Math.min(owned, total));
    }
    const voucher = what === 'voucher' ? await this.voucher(total) : undefined;
    if (!voucher) return { methodCode: 'cash', amount: total };
    return mixed(STORE_CREDIT_METHOD, voucher.amount, { storeCreditVoucher: voucher.storeCreditVoucher });
  }

  private async sell(step: Step) {
    const customerId = step.customer || step.what === 'credit' || step.what === 'own credit' ? this.ana : undefined;
    let items = await this.priced(step, customerId);
    let quotationId: string | undefined;
    if (step.what === 'quotation') {
      const offer = await createQuotation(this.shop, cart(this.shop, items, { customerId }));
      await markQuotationSent(this.shop, { ...this.supervisor, quotationId: offer.quotationId });
      quotationId = offer.quotationId;
      // If two lines have the same product, both may be sold at the lower of their prices.
      const prices = offer.items.map(({ productId, unitPrice }) => [productId, unitPrice] as const);
      const cheapest = new Map(prices.toSorted(([, one], [, other]) => other - one));
      items = items.map((item) => ({ ...item, unitPrice: cheapest.get(item.productId) ?? item.unitPrice }));
      const sale = await createSale(this.shop, cart(this.shop, items, { customerId, quotationId }));
      if (cheapest.size === items.length) expect(sale.totals).toEqual(offer.totals);
      await this.pay(sale.saleId, await this.paymentFor(step, sale.totals.total));
      return;
    }
    let sale = await createSale(this.shop, cart(this.shop, items, { customerId, hold: step.what === 'held' }));
    if (step.what === 'held') {
      const changed = items.map((item) => ({ ...item, unitPrice: 1e6 }));
      const again = await updateOpenSaleItems(this.shop, { ...this.supervisor, saleId: sale.saleId, items: changed });
      const lines = again.items.map((line) => ({ ...line, unitPrice: line.listUnitPrice ?? 0 }));
      sale = await updateOpenSaleItems(this.shop, { ...this.supervisor, saleId: sale.saleId, items: lines });
    }
    const { saleId, totals } = sale;
    if (step.what === 'layaway') {
      const advance = Math.max(0.01, roundMoney(totals.total * step.share));
      await this.pay(saleId, { methodCode: 'cash', amount: advance });
      return;
    }
    await this.pay(saleId, await this.paymentFor(step, totals.total));
  }

  private async untouched(sale: SaleReadModel) {
    return (await this.shop.readModelStore.listSaleReturnsByOriginalSale('shop', sale.saleId)).length === 0;
  }

  private async giveBack({ pick, share, customer }: Step) {
    const sale = await this.choose(pick, ({ status }) => status === 'paid');
    if (!sale) return;
    const returns = await this.shop.readModelStore.listSaleReturnsByOriginalSale('shop', sale.saleId);
    const returned = returnedByLine(returns);
    const saleLineIndex = Math.floor(share * sale.items.length);
    const line = sale.items[saleLineIndex];
    const left = line ? roundQuantity(line.quantity - (returned.get(saleLineIndex) ?? 0)) : 0;
    const quantity = Math.ceil(left * share);
    if (!line || quantity <= 0) return;
    const whole = creditOf(line, quantity, returned.get(saleLineIndex));
    const restockingFee = customer ? roundMoney(whole / 10) : 0;
    const credit = roundMoney(whole - restockingFee);
    const onCredit = sale.payments.some(({ methodCode }) => methodCode === 'credit');
    const first = onCredit ? 'credit' : pick > 0.5 ? STORE_CREDIT_METHOD : 'card';
    const amount = roundMoney(credit * pick);
    const refunds: MethodAmount[] = [
      { methodCode: first, amount },
      { methodCode: 'cash', amount: roundMoney(credit - amount) },
    ];
    const lines = [{ saleLineIndex, quantity }];
    await devolverVenta(this.shop, { ...this.supervisor, saleId: sale.saleId, lines, refunds, restockingFee });
    this.fees += restockingFee;
    this.cash -= roundMoney(credit - amount);
  }

  private async correct(step: Step) {
    const { pick, share, customer } = step;
    const sale = await this.choose(pick, ({ status, payments }) => {
      if (payments.some(({ methodCode }) => methodCode === 'credit')) return false;
      return status === 'paid' && payments.every(({ sessionId }) => sessionId === this.sessionId);
    });
    const [line] = sale?.items ?? [];
    if (!sale || !line || !(await this.untouched(sale))) return;
    const quantity = Math.max(1, Math.floor(line.quantity * share));
    const credit = creditOf(line, quantity);
    const agregar = await this.priced(step, sale.customerId);
    const config = await this.shop.configure({});
    const draft = cart(this.shop, agregar, { ...this.shop.as('admin'), customerId: sale.customerId });
    const { total } = (await priceSaleDraft(this.shop, config, 'shown', draft)).sale.totals;
    const toPay = roundMoney(total - credit);
    const sobrante = { methodCode: customer ? 'cash' : STORE_CREDIT_METHOD };
    const { ventaNueva } = await corregirVenta(this.shop, {
      ...this.supervisor,
      saleId: sale.saleId,
      quitar: [{ saleLineIndex: 0, quantity }],
      agregar,
      ...(toPay > 0 ? { pago: { methodCode: 'cash', amount: toPay } } : { sobrante }),
    });
    expect(ventaNueva).toMatchObject({ status: 'paid', totals: { total } });
    if (toPay > 0 || customer) this.cash += toPay;
  }

  /** Counts the drawer to the cent, and opens the next shift with the same money. */
  async changeShift() {
    const cashier = this.shop.as('cashier');
    const countedAmount = roundMoney(this.cash);
    if (this.sessionId) {
      const closed = await closeCashSession(this.shop, { ...cashier, sessionId: this.sessionId, countedAmount });
      expect(closed.difference).toBe(0);
    }
    ({ sessionId: this.sessionId } = await openCashSession(this.shop, { ...cashier, openingAmount: countedAmount }));
  }

  async act(step: Step) {
    const { what, pick } = step;
    if (what === 'shift') return this.changeShift();
    if (what === 'return') return this.giveBack(step);
    if (what === 'correct') return this.correct(step);
    if (what === 'collect') {
      const debt = (await listCustomerBalances(this.shop, 'shop')).find((row) => row.customerId === this.ana);
      const amount = roundMoney((debt?.balance ?? 0) * step.share);
      if (amount <= 0) return;
      await recordCustomerPayment(this.shop, { ...this.supervisor, customerId: this.ana, amount, methodCode: 'cash' });
      this.cash += amount;
      return;
    }
    if (what === 'take out' || what === 'put in') {
      const type = what === 'put in' ? 'in' : 'out';
      // The deposit for a bottle is one sol.
      const bottles = step.customer ? Math.ceil(20 * step.share) : 0;
      const amount = bottles || Math.max(0.01, roundMoney(100 * step.share));
      const movement = { type, amount, reason: 'Cambio', methodCode: 'cash' } as const;
      const deposit = { concept: 'envases', envase: { code: 'cerveza', quantity: bottles } } as const;
      await addCashMovement(this.shop, {
        ...this.supervisor,
        sessionId: this.sessionId,
        movement: bottles ? { ...movement, ...deposit } : movement,
      });
      const moved = type === 'in' ? amount : -amount;
      this.cash += moved;
      this.moved += moved;
      if (bottles) this.deposits += moved;
      return;
    }
    if (what === 'other method') {
      const ofShift = (payment: SalePayment) =>
        payment.sessionId === this.sessionId && ['cash', 'card'].includes(payment.methodCode) && !payment.splits;
      const sale = await this.choose(pick, ({ status, payments }) => status !== 'voided' && payments.some(ofShift));
      const paymentIndex = sale?.payments.findIndex(ofShift) ?? -1;
      const payment = sale?.payments[paymentIndex];
      if (!sale || !payment) return;
      const methodCode = payment.methodCode === 'cash' ? 'card' : 'cash';
      const correction = { saleId: sale.saleId, paymentIndex, methodCode, reason: 'Era otro' };
      await correctSalePaymentMethod(this.shop, { ...this.supervisor, ...correction });
      this.cash += methodCode === 'cash' ? payment.amount : -payment.amount;
      return;
    }
    if (what === 'rest') {
      const sale = await this.choose(pick, ({ status }) => status === 'open');
      if (!sale) return;
      const left = roundMoney(sale.totals.total - paidSoFar(sale));
      const amount = step.share < 0.5 ? Math.max(0.01, roundMoney(left * step.share)) : left;
      await this.pay(sale.saleId, { methodCode: 'cash', amount });
      return;
    }
    if (what === 'void') {
      const sale = await this.choose(pick, ({ status }) => status !== 'voided');
      if (!sale || !(await this.untouched(sale))) return;
      await voidSale(this.shop, { ...this.supervisor, saleId: sale.saleId, reason: 'Se equivocó' });
      // What a closed shift took stays in its figures. The supervisor hands it back and records that as money taken
      // out.
      const ofShift = sale.payments.filter((payment) => payment.sessionId === this.sessionId);
      this.cash -= paidBy('cash', ofShift);
      const before = sale.payments.filter((payment) => !ofShift.includes(payment));
      const noMoney = paidBy('credit', before) + paidBy(STORE_CREDIT_METHOD, before);
      this.toHandBack += paidSoFar({ payments: before }) - noMoney;
      this.stillCounted += paidSoFar({ payments: before });
      return;
    }
    return this.sell(step);
  }
}

/**
 * What an owner relies on at the end of any day: the drawer holds the expected cash, and the goods sold less those
 * returned were paid for, are owed by customers, or were paid with money that the shop held for them.
 */
it('drawer, sales of the day, debts and documents agree to the cent, whatever happened', async () => {
  await fc.assert(
    fc.asyncProperty(fc.array(step, { minLength: 3, maxLength: 14 }), fc.boolean(), async (steps, withIgv) => {
      const { shop, customerId, pass } = await openShop(withIgv);
      const day = new Day(shop, customerId);
      const supervisor = shop.as('supervisor');
      const openedAt = shop.clock.nowISO();
      await day.changeShift();
      for (const each of steps) {
        pass(each.hours);
        await day.act(each);
      }

      const [overview] = await listOpenCashSessionsOverview(shop, supervisor);
      expect(expectedCash(overview?.breakdown ?? [])).toBe(roundMoney(day.cash));
      const closedShifts = await shop.readModelStore.listClosedCashSessions('shop');
      const breakdown = [overview, ...closedShifts].flatMap((shift) => shift?.breakdown ?? []);

      const sales = await day.sales();
      const returns = await shop.readModelStore.listSaleReturns('shop');
      const kept = sumMoney([
        ...sales.filter(({ status }) => status === 'paid').map(({ totals }) => totals.total),
        ...returns.map(({ totals }) => -totals.total),
      ]);
      const advances = sumMoney(sales.filter(({ status }) => status === 'open').map(paidSoFar));
      const debt = sumMoney((await listCustomerBalances(shop, 'shop')).map(({ balance }) => balance));
      const statement = await getCustomerStatement(shop, 'shop', customerId);
      expect(statement && (libroDelCliente(statement).at(-1)?.saldo ?? 0)).toBe(debt);
      const [aged] = await listCustomerAging(shop, 'shop');
      expect(aged?.total ?? 0).toBe(Math.max(0, debt));
      const owed = sumMoney((await listStoreCreditBalances(shop, 'shop')).map(({ balance }) => balance));
      const taken = sumMoney(
        breakdown
          .filter(({ kind }) => kind !== 'credit')
          .map(({ salesTotal, collectionsTotal, movementsTotal }) => salesTotal + collectionsTotal + movementsTotal),
      );
      const { fees, moved, toHandBack, stillCounted } = day;
      expect(taken).toBe(roundMoney(kept + fees + advances - debt + owed + toHandBack + moved));

      const [bottles] = await getEnvasesEnLaCalle(shop, supervisor);
      expect([bottles?.garantia ?? 0, bottles?.enLaCalle ?? 0]).toEqual([day.deposits, day.deposits]);

      for (const { items, totals, status, payments } of sales) {
        expect(sumMoney(items.map(({ lineTotal }) => lineTotal))).toBe(totals.total);
        expect(roundMoney(totals.subtotal + totals.taxTotal)).toBe(totals.total);
        if (status === 'paid') expect(paidSoFar({ payments })).toBe(totals.total);
      }

      // A customer who brings everything back, piece by piece, gets all that they paid.
      for (const sale of sales) {
        const own = returns.filter(({ originalSaleId }) => originalSaleId === sale.saleId);
        const gone = returnedByLine(own);
        const credited = sumMoney(own.map(({ totals }) => totals.total));
        const whole = sale.items.every(({ quantity }, index) => gone.get(index) === quantity);
        expect(whole ? credited : Math.min(credited, sale.totals.total)).toBe(whole ? sale.totals.total : credited);
      }

      const to = shop.clock.nowISO();
      const { summary } = await getProfitability(shop, 'shop', { from: openedAt, to });
      expect(summary.revenueGross).toBe(kept);
      // Nobody has reversed the documents of voided sales yet.
      const voided = sales.filter(({ status }) => status === 'voided');
      const { neto, filas } = await getComprobantesReport(shop, 'shop', { from: openedAt });
      for (const { saleId, totals } of sales.filter(({ status }) => status === 'paid')) {
        const own = filas.filter((row) => row.saleId === saleId && row.tipo === 'boleta');
        expect(sumMoney(own.map(({ igv }) => igv))).toBe(totals.taxTotal);
      }
      expect(neto.total).toBe(sumMoney([kept, advances, ...voided.map(paidSoFar)]));
      expect(roundMoney(neto.base + neto.igv)).toBe(neto.total);
      const ofDay = () => getVentasDelDia(shop, { ...supervisor, from: openedAt, to });
      const today = await ofDay();
      expect(today.netas).toBe(roundMoney(kept + fees + advances + stillCounted));

      // The days of the period, by the shop's own calendar, add up to the same.
      const sums = { revenue: 0, cost: 0, documents: 0, netas: 0 };
      const first = utcToZonedDay(openedAt);
      for (let at = first; at <= utcToZonedDay(to); at = addDays(at, 1)) {
        const period = { from: zonedDayStartUtc(at), to: zonedDayStartUtc(addDays(at, 1)) };
        const profit = await getProfitability(shop, 'shop', period);
        sums.revenue += profit.summary.revenueGross;
        sums.cost += profit.summary.cost;
        sums.documents += (await getComprobantesReport(shop, 'shop', period)).neto.total;
        sums.netas += (await getVentasDelDia(shop, { ...supervisor, ...period })).netas;
      }
      expect(sums.revenue).toBeCloseTo(kept, 6);
      expect(sums.cost).toBeCloseTo(summary.cost, 6);
      expect(sums.documents).toBeCloseTo(neto.total, 6);
      expect(sums.netas).toBeCloseTo(today.netas, 6);

      // The shift is counted and closed. A sale that is voided later doesn't change its figures.
      await day.changeShift();
      await day.act({ what: 'void', lines: [], customer: false, pick: 0.5, share: 0, hours: 0 });
      expect(await ofDay()).toMatchObject({ total: today.total, netas: today.netas });
    }),
    { numRuns: 25 },
  );
});
