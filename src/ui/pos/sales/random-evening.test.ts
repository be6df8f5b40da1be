import fc from 'fast-check';
import { expect, it } from 'vitest';
import { effectScope, h, nextTick } from 'vue';
import { roundMoney, sumMoney } from '../../../core/domain/rounding';
import { DEFAULT_PAYMENT_METHODS, paysInCash, paysLater } from '../../../core/domain/sales/payment-methods';
import { stockProduct } from '../../../core/testing/selling';
import type { DevolverVentaCommand } from '../../../core/types/returns';
import { customerDebt, getCustomerStatement } from '../../../core/use-cases/accounts/receivables';
import { sessionFigures } from '../../../core/use-cases/cash/cash-ledger';
import { devolverVenta } from '../../../core/use-cases/documents/returns';
import { getStoreCreditBalance } from '../../../core/use-cases/documents/store-credit';
import { voidSale } from '../../../core/use-cases/sales/void-sale';
import { createTestApp } from '../../stores/testing';
import type { ShownReturn } from '../documents/returns/return-texts';
import { useReturnForm } from '../documents/returns/useReturnForm';
import type { CobroProps } from './cobro/cobro-props';
import { useCharge } from './cobro/useCharge';
import { useClosingChoices } from './cobro/useClosingChoices';
import { useTenders } from './cobro/useTenders';
import { useYapeConfirmation } from './cobro/useYapeConfirmation';
import { cartLineOf } from './sale-draft';
import type { SaleTab } from './sale-tab';
import { openSaleWindow } from './testing';

/*
 * Random evenings at the till. Whatever the screens show for a payment or a return is written into books kept by hand.
 * After each step the program must say the same: what the drawers hold, and who owes how much to whom.
 */

/** The same evenings with every run. RUNS=500 looks for new ones, and for the shortest one that goes wrong. */
const EVENINGS = process.env.RUNS
  ? { numRuns: Number(process.env.RUNS) }
  : { numRuns: 10, seed: 4, endOnFailure: true };

const cash = DEFAULT_PAYMENT_METHODS.filter(paysInCash).map((method) => ({ ...method, code: 'dollars' }));
const METHODS = [...DEFAULT_PAYMENT_METHODS, ...cash].map((method) => ({ ...method, requiresReference: false }));
const PRICES = { arroz: 10, leche: 4.35, pan: 0.33 };

/** A method, or one of the latest sales. */
const which = fc.nat(6);
const units = fc.array(fc.nat(3), { minLength: 3, maxLength: 3 });
/** Clicks on methods of payment, and amounts typed there. */
const payment = fc.array(fc.tuple(which, fc.constantFrom('', '', '0.1', '5', '20', '100')), { maxLength: 3 });
const steps = fc.array(
  fc.oneof(
    { weight: 4, arbitrary: fc.record({ kind: fc.constant('sell' as const), which, units, payment }) },
    { weight: 1, arbitrary: fc.record({ kind: fc.constant('pay the rest' as const), which, payment }) },
    { weight: 3, arbitrary: fc.record({ kind: fc.constant('take back' as const), which, units }) },
    { weight: 1, arbitrary: fc.record({ kind: fc.constant('void' as const), which }) },
  ),
  { maxLength: 16, size: 'max' },
);

const { shop, worker, settle, openSale, push, changed, tabs } = await openSaleWindow(undefined, {
  getStoreCreditBalance: (owner) => getStoreCreditBalance(shop, shop.tenantId, String(owner)),
  getCustomerStatement: (customerId) => getCustomerStatement(shop, shop.tenantId, String(customerId)),
  listReturnableLines: () => [],
  findOpenCashSession: () => store.getCashSessionById('shift'),
  getCashSessionLedger: () => [],
  devolverVenta: (request) =>
    devolverVenta(shop, { ...(request as DevolverVentaCommand), ...shop.as('admin'), terminalSeries: '01' }),
});
const store = shop.readModelStore;
worker.role = 'admin';
await shop.configure({ paymentPolicy: 'partial_allowed', paymentMethods: METHODS });
await push({ paymentMethods: METHODS, currentRole: 'admin' });
for (const [productId, salePrice] of Object.entries(PRICES)) {
  await stockProduct(shop, productId, 9000, { presentations: [{ unitCode: 'NIU', conversionFactor: 1, salePrice }] });
}
await changed('product');
await settle();

/** Works the payment dialog of a sale. Answers what each method pays by what it shows, with the change taken off. */
async function pay(sale: SaleTab, touches: readonly [number, string][]) {
  const props: CobroProps = {
    ...{ total: sale.total, payments: sale.payments, methods: METHODS, storeCredit: sale.storeCredit },
    ...{ hasCustomer: sale.draft.customer !== undefined, allowPartial: true, onPay: sale.pay },
    get balance() {
      return sale.balance;
    },
    get paid() {
      return sale.status === 'paid';
    },
  };
  const scope = effectScope();
  const dialog = scope.run(() => {
    const tenders = useTenders(props);
    return { tenders, charging: useCharge(props, tenders, useClosingChoices(props), useYapeConfirmation(tenders)) };
  });
  if (!dialog) throw new Error('No dialog.');
  const { tenders, charging } = dialog;
  for (const [method, typed] of touches) {
    const tender = tenders.tenders[method % tenders.tenders.length];
    if (tender && typed) tenders.type(tender, typed);
    else if (tender) tenders.moveHere(tender, 'touch');
    await nextTick();
  }
  const shown: [string, number][] = [['store_credit', tenders.creditApplied]];
  let change = tenders.tally.state === 'change' ? tenders.tally.difference : 0;
  for (const tender of tenders.tenders) {
    const back = paysInCash(tender) ? Math.min(change, tenders.amountOf(tender)) : 0;
    change = roundMoney(change - back);
    shown.push([tender.code, roundMoney(tenders.amountOf(tender) - back)]);
  }
  const charged = await charging.charge();
  expect(sale.error).toBe('');
  scope.stop();
  return charged && shown;
}

/** Fills in the form of a return. Answers the refunds that it shows. */
async function takeBack(saleId: string, quantities: readonly number[]) {
  let made: ShownReturn | undefined;
  let form: ReturnType<typeof useReturnForm> | undefined;
  const app = createTestApp({
    setup() {
      form = useReturnForm(saleId, (registered) => {
        made = registered;
      });
      return () => h('p');
    },
  });
  app.mount({ parent: null });
  await settle();
  for (const { saleLineIndex, max, porciones } of form?.lines ?? []) {
    for (const porcion of porciones) porcion.quantity = Math.min(max, quantities[saleLineIndex] ?? 0);
  }
  if (form && !form.missing) await form.submit();
  app.unmount();
  return made?.refunds?.map(({ methodCode, amount }): [string, number] => [methodCode, amount]);
}

let evenings = 0;

it('what the screens show is what the drawers hold and the customers owe', async () => {
  const evening = async (steps: Step[]) => {
    evenings += 1;
    const customers = ['ana', 'luz'].map((name) => `${name}-${evenings}`);
    for (const customerId of customers) {
      const names = { customerId, code: customerId, name: customerId, docNumber: '45678912' };
      await store.saveCustomer({ tenantId: shop.tenantId, ...names, active: true, createdAt: '', updatedAt: '' });
    }
    await changed('customer');

    /** What the program says: money by method, then each customer's debt and credit. */
    async function told() {
      const session = (await store.getCashSessionById('shift')) ?? expect.fail('No shift.');
      const { breakdown } = await sessionFigures(shop, session, METHODS);
      const drawers = breakdown.filter(({ kind }) => !paysLater({ kind }));
      const accounts = drawers.map(({ methodCode, expectedAmount }) => [methodCode, expectedAmount]);
      for (const customerId of customers) {
        accounts.push([`credit ${customerId}`, await customerDebt(shop, shop.tenantId, customerId, METHODS)]);
        accounts.push([`store_credit ${customerId}`, await getStoreCreditBalance(shop, shop.tenantId, customerId)]);
      }
      return Object.fromEntries(accounts.filter(([, amount]) => amount !== 0)) as Record<string, number>;
    }

    const books = await told();
    const sales = new Map<string, { customerId: string; entries: [string, number][] }>();
    /** `sign`: 1 for money that comes in and for new debts, −1 for what is given back. */
    function write(saleId: string, entries: readonly [string, number][], sign: 1 | -1) {
      const { customerId = '', entries: own = [] } = sales.get(saleId) ?? {};
      for (const [method, amount] of entries) {
        // Debts and store credit belong to a customer, the rest lies in the till.
        const account = method.endsWith('credit') ? `${method} ${customerId}` : method;
        const change = method === 'store_credit' ? -amount : amount;
        books[account] = roundMoney((books[account] ?? 0) + sign * change);
        if (books[account] === 0) delete books[account];
        own.push([method, sign * amount]);
      }
    }

    for (const step of steps) {
      const saleId = [...sales.keys()].reverse()[step.which % 3] ?? '';
      const status = (await store.getSaleById(saleId))?.status;
      if (step.kind === 'sell') {
        const sale = await openSale();
        const customerId = customers[step.which % 2] ?? '';
        sale.chooseCustomer((await store.getCustomerById(customerId)) ?? undefined);
        const products = await Promise.all(Object.keys(PRICES).map((productId) => store.getProductById(productId)));
        sale.draft.cart = products.flatMap((product, index) => {
          const quantity = step.units[index] ?? 0;
          return product && quantity > 0 ? [cartLineOf(product, 0, quantity)] : [];
        });
        await settle();
        await sale.checkout();
        const shown = sale.paying && (await pay(sale, step.payment));
        if (shown && sale.draft.sale) {
          sales.set(sale.draft.sale.saleId, { customerId, entries: [] });
          write(sale.draft.sale.saleId, shown, 1);
        }
      } else if (step.kind === 'pay the rest' && status === 'open') {
        const sale = await openSale({ editSaleId: saleId });
        await sale.checkout();
        write(saleId, (await pay(sale, step.payment)) || [], 1);
      } else if (step.kind === 'take back' && status === 'paid') {
        write(saleId, (await takeBack(saleId, step.units)) ?? [], -1);
      } else if (step.kind === 'void' && status) {
        const voided = await voidSale(shop, { ...shop.as('admin'), saleId, reason: 'Error' }).catch(() => undefined);
        if (voided) write(saleId, [...(sales.get(saleId)?.entries ?? [])], -1);
        if (voided) sales.delete(saleId);
      }
      tabs.reset();
      await settle();
      expect(await told()).toEqual(books);
      // Nobody gets back by a method what they paid by another. Only store credit may take its place.
      for (const { entries } of sales.values()) {
        for (const { code } of METHODS) {
          const paid = entries.flatMap(([method, amount]) => (method === code ? amount : []));
          expect(sumMoney(paid)).toBeGreaterThanOrEqual(0);
        }
      }
    }
  };
  await fc.assert(fc.asyncProperty(steps, evening), EVENINGS);
}, 1_200_000);

type Step = typeof steps extends fc.Arbitrary<(infer One)[]> ? One : never;
