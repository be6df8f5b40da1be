import fc from 'fast-check';
import { expect, it } from 'vitest';
import { buildCustomerModel } from '../../domain/documents/customers';
import { returnedByLine } from '../../domain/documents/sale-returns';
import { GENESIS_TIME } from '../../domain/events';
import { roundMoney, sumMoney } from '../../domain/rounding';
import { DEFAULT_PAYMENT_METHODS } from '../../domain/sales/payment-methods';
import { creditoDeLoQuitado } from '../../domain/sales/sale-correction';
import { paidSoFar } from '../../domain/sales/sale-model';
import { exchange, openTills } from '../../testing/random-days';
import { cart, units } from '../../testing/selling';
import type { TestShop } from '../../testing/shop';
import type { MethodAmount } from '../../types/cash';
import type { PaymentInput, SaleReadModel } from '../../types/sales';
import { listCustomerBalances, recordCustomerPayment } from '../accounts/receivables';
import { devolverVenta } from '../documents/returns';
import { listStoreCreditMovements } from '../documents/store-credit';
import { addPaymentToSale } from '../sales/add-payment';
import { corregirVenta } from '../sales/corregir-venta';
import { correctSalePaymentMethod } from '../sales/payment-method-correction';
import { createSale } from '../sales/sales';
import { voidSale } from '../sales/void-sale';
import { listOpenCashSessionsOverview } from './cash-ledger';
import { closeCashSession, openCashSession } from './cash-sessions';

const METHODS = ['cash', 'card', 'wallet_yape', 'credit', 'store_credit'];

const stepOf = fc.record({
  kind: fc.constantFrom(
    'sell',
    'sell',
    'sell',
    'sell',
    'pay',
    'return',
    'correct',
    'void',
    'method',
    'collect',
    'close',
  ),
  till: fc.nat(1),
  /** Chooses one of the existing sales. */
  which: fc.nat(20),
  methods: fc.tuple(fc.constantFrom(...METHODS), fc.constantFrom(...METHODS)),
  /** The part that is paid with the first method, in percent. */
  share: fc.constantFrom(100, 100, 37, 50),
  quantity: fc.integer({ min: 1, max: 40 }).map((eighths) => eighths / 8),
  unitPrice: fc.integer({ min: 1, max: 90_000 }).map((price) => price / 1000),
});
type Step = typeof stepOf extends fc.Arbitrary<infer One> ? One : never;

function tenders(amount: number, { methods: [one, other], share }: Step): MethodAmount[] {
  const first = one === other ? amount : roundMoney((amount * share) / 100);
  const parts = [
    { methodCode: one, amount: first },
    { methodCode: other, amount: roundMoney(amount - first) },
  ];
  return parts.filter((part) => part.amount > 0);
}

function paymentOf(amount: number, step: Step): PaymentInput {
  const [first = { methodCode: 'cash', amount }, ...others] = tenders(amount, step);
  return others.length > 0 ? { methodCode: 'mixed', amount, splits: [first, ...others] } : first;
}

type Deed = Step & { shop: TestShop; by: ReturnType<TestShop['as']> & { terminalSeries: string }; sale: SaleReadModel };

/** A part of the sale's only line, and the credit for it. */
async function removed({ shop, sale, quantity }: Deed) {
  const lines = [{ saleLineIndex: 0, quantity: Math.min(quantity, sale.items[0]?.quantity ?? 0) }];
  const returns = await shop.readModelStore.listSaleReturnsByOriginalSale('shop', sale.saleId);
  return { lines, credit: creditoDeLoQuitado(sale, lines, returnedByLine(returns)) };
}

const DEEDS: Record<Step['kind'], (deed: Deed) => Promise<unknown>> = {
  async sell({ shop, by, which, quantity, unitPrice, ...step }) {
    const customerId = which % 4 ? 'ana' : undefined;
    const line = units('arroz', quantity, { unitPrice });
    const { saleId, totals } = await createSale(shop, cart(shop, [line], { ...by, customerId }));
    const amount = which % 5 ? totals.total : roundMoney(totals.total / 2);
    const payment = paymentOf(amount, { ...step, which, quantity, unitPrice });
    await addPaymentToSale(shop, { ...by, saleId, payment, creditOverride: true });
  },
  async pay(deed) {
    const { shop, by, sale } = deed;
    const payment = paymentOf(roundMoney(sale.totals.total - paidSoFar(sale)), deed);
    await addPaymentToSale(shop, { ...by, saleId: sale.saleId, payment, creditOverride: true });
  },
  async return(deed) {
    const { shop, by, sale, which } = deed;
    const { lines, credit } = await removed(deed);
    const restockingFee = roundMoney((credit * (which % 3)) / 10);
    const refunds = tenders(roundMoney(credit - restockingFee), deed);
    await devolverVenta(shop, { ...by, saleId: sale.saleId, lines, restockingFee, refunds });
  },
  async correct(deed) {
    const { shop, by, sale, quantity, which, methods } = deed;
    const { lines, credit } = await removed(deed);
    const unitPrice = (sale.items[0]?.unitPrice ?? 0) * (which / 10);
    const agregar = which % 4 ? [units('arroz', quantity, { unitPrice })] : [];
    const pago = paymentOf(Math.max(0, roundMoney(roundMoney(quantity * unitPrice) - credit)), deed);
    const change = { quitar: lines, agregar, pago, sobrante: { methodCode: methods[1] } };
    await corregirVenta(shop, { ...by, saleId: sale.saleId, ...change });
  },
  async void({ shop, by, sale }) {
    // A closed shift keeps its figures if a sale is voided later, and people settle the money themselves. So only sales
    // of open shifts are voided here.
    const shifts = await Promise.all(
      sale.payments.map(({ sessionId = '' }) => shop.readModelStore.getCashSessionById(sessionId)),
    );
    if (shifts.some((shift) => shift?.status !== 'open')) return;
    await voidSale(shop, { ...by, saleId: sale.saleId, reason: 'Otro' });
  },
  method: ({ shop, by, sale, methods: [methodCode] }) =>
    correctSalePaymentMethod(shop, {
      ...by,
      saleId: sale.saleId,
      paymentIndex: 0,
      splitIndex: 0,
      methodCode,
      reason: 'Era otro',
    }),
  async collect({ shop, by, methods: [methodCode], share }) {
    const [debt] = await listCustomerBalances(shop, 'shop');
    const amount = roundMoney(((debt?.balance ?? 0) * share) / 100);
    await recordCustomerPayment(shop, { ...by, customerId: 'ana', methodCode, amount });
  },
  async close({ shop, by }) {
    const shift = await shop.readModelStore.findOpenCashSessionByTerminal('shop', by.terminalId);
    await closeCashSession(shop, { ...by, sessionId: shift?.sessionId ?? '', countedAmount: 0 });
    await openCashSession(shop, { ...by, openingAmount: 0 });
  },
};

/** Does one step. The shop may refuse it, and then nothing changes. */
async function run(shop: TestShop, step: Step) {
  const by = { ...shop.as('admin'), terminalSeries: shop.terminalId.slice(-2) };
  const own = (await shop.readModelStore.listSales('shop')).filter(({ terminalId }) => terminalId === shop.terminalId);
  const sale = own[step.which % own.length];
  if (!sale && step.kind !== 'sell') return;
  await DEEDS[step.kind]({ ...step, shop, by, sale: sale as SaleReadModel }).catch((error) =>
    expect(error).toHaveProperty('name', 'DomainError'),
  );
}

async function moneyAt(shop: TestShop) {
  const { readModelStore: store } = shop;
  const open = await listOpenCashSessionsOverview(shop, shop.as('admin'));
  const closed = await store.listClosedCashSessions('shop');
  const rows = [...open, ...closed].flatMap(({ breakdown = [] }) => breakdown.filter(({ kind }) => kind !== 'credit'));
  const outside = (await store.listCustomerPayments('shop')).filter(({ sessionId }) => !sessionId);
  const sales = (await store.listSales('shop')).filter(({ status }) => status !== 'voided');
  const refunds = (await store.listSaleReturns('shop')).flatMap((made) => made.refunds ?? []);
  const credit = await listStoreCreditMovements(shop, 'shop');
  return {
    taken: sumMoney([...rows.map(({ expectedAmount }) => expectedAmount), ...outside.map(({ amount }) => amount)]),
    owedToShop: sumMoney((await listCustomerBalances(shop, 'shop')).map(({ balance }) => balance)),
    owedByShop: sumMoney(credit.map(({ type, amount }) => (type === 'issued' ? amount : -amount))),
    paid: sumMoney(sales.map((sale) => paidSoFar(sale))),
    refunded: sumMoney(refunds.map(({ amount }) => amount)),
  };
}

/** Every run plays the same shifts. RUNS=2000 plays as many new ones. */
const SHIFTS = process.env.RUNS ? { numRuns: Number(process.env.RUNS) } : { numRuns: 20, seed: 7 };

it('what customers paid, less what they got back, is in the shifts or owed, and two tills agree on it', async () => {
  const paymentMethods = DEFAULT_PAYMENT_METHODS.map((method) => ({ ...method, requiresReference: false }));
  const apart = fc.array(fc.array(stepOf, { minLength: 5, maxLength: 15, size: 'max' }), {
    minLength: 1,
    maxLength: 3,
  });
  await fc.assert(
    fc.asyncProperty(apart, fc.infiniteStream(fc.nat()), async (days, chance) => {
      const tills = await openTills(2, { paymentPolicy: 'partial_allowed', paymentMethods });
      const [first, second] = tills as [TestShop, TestShop];
      const ana = buildCustomerModel({ tenantId: 'shop', customerId: 'ana', code: 'ana', name: 'Ana' }, GENESIS_TIME);
      const shifts = await Promise.all(
        tills.map(({ readModelStore, terminalId }) => readModelStore.findOpenCashSessionByTerminal('shop', terminalId)),
      );
      for (const { readModelStore } of tills) {
        await readModelStore.saveCustomer(ana);
        for (const shift of shifts) if (shift) await readModelStore.saveCashSession(shift);
      }
      for (const steps of days) {
        for (const step of steps) await run(step.till ? first : second, step);
        await exchange(tills, () => chance.next().value);
        const money = await moneyAt(first);
        const { taken, owedToShop, owedByShop, paid, refunded } = money;
        expect(roundMoney(taken + owedToShop - owedByShop)).toBe(roundMoney(paid - refunded));
        expect(await moneyAt(second)).toEqual(money);
      }
    }),
    SHIFTS,
  );
}, 1_200_000);
