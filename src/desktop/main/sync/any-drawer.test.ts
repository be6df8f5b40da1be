import fc from 'fast-check';
import { expect, it } from 'vitest';
import { returnedByLine } from '../../../core/domain/documents/sale-returns';
import { DomainError } from '../../../core/domain/domain-error';
import { roundMoney } from '../../../core/domain/rounding';
import { creditoDeLoQuitado } from '../../../core/domain/sales/sale-correction';
import { balanceOf, paidBy } from '../../../core/domain/sales/sale-model';
import { cart, cash, units } from '../../../core/testing/selling';
import type { SaleReadModel } from '../../../core/types/sales';
import { listOpenCashSessionsOverview } from '../../../core/use-cases/cash/cash-ledger';
import { closeCashSession, openCashSession } from '../../../core/use-cases/cash/cash-sessions';
import { devolverVenta } from '../../../core/use-cases/documents/returns';
import { addPaymentToSale } from '../../../core/use-cases/sales/add-payment';
import { corregirVenta } from '../../../core/use-cases/sales/corregir-venta';
import { correctSalePaymentMethod } from '../../../core/use-cases/sales/payment-method-correction';
import { createSale } from '../../../core/use-cases/sales/sales';
import { voidSale } from '../../../core/use-cases/sales/void-sale';
import { at, Company, companyAt, type Till } from '../testing/tills-apart';

/* Cashiers at three tills that are apart handle the same sales, and each counts the money in their own drawer. */

interface Deed {
  till: Till;
  who: ReturnType<typeof at>;
  quantity: number;
  /** The shift that is open at the till. */
  sessionId: string;
  /** One of the sales that fit. */
  sale: (fits: (sale: SaleReadModel) => boolean) => SaleReadModel;
}

const isOpen = ({ status }: SaleReadModel) => status === 'open';
const isPaid = ({ status }: SaleReadModel) => status === 'paid';
/** Money that another till has taken is given back there. */
const isOwn =
  ({ sessionId }: Deed) =>
  ({ status, payments }: SaleReadModel) =>
    status !== 'voided' && payments.length > 0 && payments.every((payment) => payment.sessionId === sessionId);

async function pay({ till, who }: Deed, { saleId }: SaleReadModel, amount: number) {
  await addPaymentToSale(till, { ...cash(till, saleId, amount), ...who });
  return amount;
}

async function takenBack({ till }: Deed, sale: SaleReadModel) {
  const lines = [{ saleLineIndex: 0, quantity: 1 }];
  const returns = await till.readModelStore.listSaleReturnsByOriginalSale('shop', sale.saleId);
  return { lines, credit: creditoDeLoQuitado(sale, lines, returnedByLine(returns)) };
}

/** Each answers how much cash it put into the drawer. */
const DEEDS: Readonly<Record<string, (deed: Deed) => Promise<number>>> = {
  async sell(deed) {
    const { till, who, quantity } = deed;
    const sale = await createSale(till, cart(till, [units('arroz', quantity)], who));
    return pay(deed, sale, sale.totals.total);
  },
  async hold({ till, who, quantity }) {
    await createSale(till, cart(till, [units('arroz', quantity)], { ...who, hold: true }));
    return 0;
  },
  async charge(deed) {
    const held = deed.sale(isOpen);
    return pay(deed, held, balanceOf(held));
  },
  async 'take an advance'(deed) {
    const held = deed.sale(isOpen);
    return pay(deed, held, 1.5);
  },
  async return(deed) {
    const { till, who } = deed;
    const sale = deed.sale(isPaid);
    const { lines, credit } = await takenBack(deed, sale);
    const refunds = [{ methodCode: 'cash', amount: credit }];
    await devolverVenta(till, { ...who, saleId: sale.saleId, lines, refunds });
    return -credit;
  },
  async exchange(deed) {
    const { till, who, quantity } = deed;
    const sale = deed.sale(isPaid);
    const { lines: quitar, credit } = await takenBack(deed, sale);
    const amount = roundMoney(10 * quantity - credit);
    const money = amount > 0 ? { pago: { methodCode: 'cash', amount } } : { sobrante: { methodCode: 'cash' } };
    await corregirVenta(till, { ...who, saleId: sale.saleId, quitar, agregar: [units('arroz', quantity)], ...money });
    return amount;
  },
  async void(deed) {
    const { saleId, payments } = deed.sale(isOwn(deed));
    await voidSale(deed.till, { ...deed.who, saleId, reason: 'Se equivocó' });
    return -paidBy('cash', payments);
  },
  async 'correct a method'(deed) {
    const { saleId, payments } = deed.sale(isOwn(deed));
    const [{ methodCode: before, amount } = expect.unreachable()] = payments;
    const methodCode = before === 'cash' ? 'card' : 'cash';
    const correction = { saleId, paymentIndex: 0, methodCode, reason: 'Era otro' };
    await correctSalePaymentMethod(deed.till, { ...deed.who, ...correction });
    return methodCode === 'cash' ? amount : -amount;
  },
};

const step = fc.record({
  what: fc.constantFrom(...Object.keys(DEEDS), 'return', 'void', 'change shift', 'change shift', 'meet'),
  at: fc.nat(2),
  pick: fc.nat(9),
  quantity: fc.integer({ min: 1, max: 9 }),
  seconds: fc.constantFrom(1, 60, 900, 20_000),
  /** By how many minutes the till's clock is wrong from then on. Undefined: no change. */
  clock: fc.oneof(
    { weight: 6, arbitrary: fc.constant(undefined) },
    { weight: 2, arbitrary: fc.constantFrom(-24 * 60, -20, 0, 20, 24 * 60) },
  ),
});

const expectedAt = async (till: Till) =>
  Object.fromEntries(
    (await listOpenCashSessionsOverview(till, till.as('supervisor'))).map(({ session, expectedCash }) => [
      session.terminalId,
      expectedCash,
    ]),
  );

const days = fc.asyncProperty(fc.array(step, { minLength: 5, maxLength: 40, size: 'max' }), async (steps) => {
  const company = await Company.open(3);
  const drawers = Object.fromEntries(company.tills.map(({ terminalId }) => [terminalId, 500]));
  for (const { what, at: place, pick, quantity, seconds, clock } of steps) {
    company.pass(seconds);
    const till = company.tills[place] ?? expect.unreachable();
    if (clock !== undefined) till.time.ahead = clock * 60;
    const { terminalId, readModelStore: store } = till;
    const who = at(till);
    const counted = drawers[terminalId] ?? 0;
    const { sessionId } = (await store.findOpenCashSessionByTerminal('shop', terminalId)) ?? expect.unreachable();
    if (what === 'meet') await company.exchangeAll();
    if (what === 'change shift') {
      const closed = await closeCashSession(till, { ...who, sessionId, countedAmount: counted });
      expect(closed.difference).toBe(0);
      await openCashSession(till, { ...who, openingAmount: counted });
    }
    const sales = (await store.listSales('shop')).sort((one, other) => (one.saleId < other.saleId ? -1 : 1));
    const sale: Deed['sale'] = (fits) => {
      const fitting = sales.filter(fits);
      const chosen = fitting[pick % fitting.length];
      if (!chosen) throw new DomainError('There is none.');
      return chosen;
    };
    // A refused step moves no money.
    const put = await DEEDS[what]?.({ till, who, quantity, sessionId, sale }).catch((error) => {
      if (!(error instanceof DomainError)) throw error;
    });
    drawers[terminalId] = roundMoney(counted + (put ?? 0));
    expect((await expectedAt(till))[terminalId]).toBe(drawers[terminalId]);
  }
  await company.exchangeAll();
  const [seen] = company.tills.map(companyAt);
  for (const till of company.tills) {
    expect(await expectedAt(till)).toEqual(drawers);
    expect(companyAt(till)).toEqual(seen);
  }
  company.close();
});

/** The same days in every run; `MONTHS=500` looks for new ones. */
it('whatever cashiers do to the same sales, and whatever their clocks say, each shift expects what lies in its drawer', async () => {
  const { MONTHS } = process.env;
  await fc.assert(days, MONTHS ? { numRuns: Number(MONTHS) } : { numRuns: 60, seed: 7, endOnFailure: true });
}, 3_600_000);
