import fc from 'fast-check';
import { beforeEach, describe, expect, it } from 'vitest';
import { buildCashMethodBreakdown, expectedCash } from '../../domain/cash/cash-breakdown';
import { roundMoney } from '../../domain/rounding';
import { DEFAULT_PAYMENT_METHODS } from '../../domain/sales/payment-methods';
import { aSale } from '../../testing/records';
import { sell as ringUp, stockProduct, units } from '../../testing/selling';
import { createTestShop, type TestShop } from '../../testing/shop';
import type { CashMovementInput, CashSessionReadModel, MethodAmount } from '../../types/cash';
import type { SalePayment } from '../../types/sales';
import type { PaymentMethod } from '../../types/tenant-config';
import { devolverVenta } from '../documents/returns';
import { getCashSessionLedger, listOpenCashSessionsOverview } from './cash-ledger';
import { addCashMovement } from './cash-movements';
import { closeCashSession, openCashSession } from './cash-sessions';
import { getVentasDelDia } from './ventas-del-dia';

let shop: TestShop;
let session: CashSessionReadModel;
const cashier = () => shop.as('cashier');

/** A second drawer, beside cash, card, Yape and the rest. */
const SAFE: PaymentMethod = {
  code: 'safe',
  label: 'Caja chica',
  kind: 'cash',
  reconciliationMode: 'counted',
  active: true,
  requiresReference: false,
  allowSplit: true,
  icon: 'cash',
  color: '#1f9d5b',
};

const payment = (
  methodCode: string,
  amount: number,
  more: Partial<SalePayment> = {},
  { sessionId } = session,
): SalePayment => ({ methodCode, amount, at: shop.clock.nowISO(), sessionId, ...more });

const sell = (payments: SalePayment[], more = {}) =>
  shop.readModelStore.saveSale(aSale(shop.idGenerator.nextId(), { createdAt: shop.clock.nowISO(), payments, ...more }));

const collect = (methodCode: string, amount: number) =>
  shop.readModelStore.saveCustomerPayment({
    tenantId: 'shop',
    paymentId: shop.idGenerator.nextId(),
    customerId: 'customer-1',
    amount,
    methodCode,
    sessionId: session.sessionId,
    terminalId: 'till-1',
    createdAt: shop.clock.nowISO(),
    createdBy: 'cashier',
  });

const paySupplier = (methodCode: string, amount: number) =>
  shop.readModelStore.saveSupplierPayment({
    tenantId: 'shop',
    paymentId: shop.idGenerator.nextId(),
    supplierId: 'supplier-1',
    amount,
    methodCode,
    kind: 'supplier',
    sessionId: session.sessionId,
    terminalId: 'till-1',
    pendingApproval: true,
    createdAt: shop.clock.nowISO(),
    createdBy: 'cashier',
  });

const move = (type: 'in' | 'out', amount: number, more: Partial<CashMovementInput> = {}) =>
  addCashMovement(shop, {
    ...shop.as('supervisor'),
    sessionId: session.sessionId,
    movement: { type, amount, reason: 'Sencillo', ...more },
  });

/** A return's record and, at this till, the money that it takes out. */
async function refund(refunds: MethodAmount[], terminalId = 'till-1') {
  const documentNumber = `NC-01-${shop.idGenerator.nextId()}`;
  await shop.readModelStore.saveSaleReturn({
    tenantId: 'shop',
    returnId: documentNumber,
    originalSaleId: 'sale',
    terminalId,
    locationId: 'tienda',
    cashierId: 'supervisor',
    createdAt: shop.clock.nowISO(),
    items: [],
    totals: { subtotal: 0, taxTotal: 0, total: 0 },
    refunds,
    restockCost: 0,
    documentNumber,
  });
  if (terminalId !== 'till-1') return;
  for (const { methodCode, amount } of refunds.filter((each) => each.methodCode !== 'card')) {
    await move('out', amount, { methodCode, reason: `Devolución ${documentNumber} · venta V-1`, reference: '1' });
  }
}

const close = (countedAmount: number, countedAmounts?: MethodAmount[], by = cashier()) =>
  closeCashSession(shop, { ...by, sessionId: session.sessionId, countedAmount, countedAmounts });

beforeEach(async () => {
  shop = await createTestShop();
  session = await openCashSession(shop, { ...cashier(), openingAmount: 100 });
});

describe('opening', () => {
  const open = (openingAmount: number, openingAmounts?: MethodAmount[]) =>
    openCashSession(shop, { ...cashier(), terminalId: 'till-2', openingAmount, openingAmounts });

  it('gives every method with a balance its opening, once per till', async () => {
    expect(session).toMatchObject({
      status: 'open',
      openedAmount: 100,
      openedAmounts: [
        { methodCode: 'cash', amount: 100 },
        { methodCode: 'wallet_yape', amount: 0 },
      ],
    });
    await expect(openCashSession(shop, { ...cashier(), openingAmount: 0 })).rejects.toThrow(
      'Esta caja ya está abierta.',
    );
    await close(100);
    expect(await openCashSession(shop, { ...cashier(), openingAmount: 0 })).toMatchObject({ status: 'open' });
    const events = await shop.eventStore.listByAggregate(session.sessionId);
    expect(events.map(({ type, deviceTs }) => [type, deviceTs])).toContainEqual([
      'CashSessionOpened',
      session.openedAt,
    ]);
  });

  it.each([
    [0, [{ methodCode: 'card', amount: 1 }], 'card no lleva saldo de turno: no se le puede declarar apertura.'],
    [0, [{ methodCode: 'wallet_yape', amount: -1 }], 'El saldo de apertura de Yape no puede ser negativo.'],
    [-0.01, undefined, 'El saldo de apertura no puede ser negativo.'],
    [Number.NaN, undefined, 'El saldo de apertura no puede ser negativo.'],
  ])('refuses %d with %j', async (amount, amounts, message) => {
    await expect(open(amount, amounts)).rejects.toThrow(message);
  });

  it('takes a single amount if no payment method of the shop has a balance by shift', async () => {
    const paymentMethods = DEFAULT_PAYMENT_METHODS.map((method) => ({ ...method, tracksShiftBalance: false }));
    await shop.configure({ paymentMethods });
    const opened = await open(50);
    expect(opened).toMatchObject({ openedAmount: 50 });
    expect(opened).not.toHaveProperty('openedAmounts');
    const closed = await closeCashSession(shop, { ...cashier(), sessionId: opened.sessionId, countedAmount: 49 });
    expect(closed).toMatchObject({ expectedAmount: 50, countedAmount: 49, difference: -1 });
  });
});

describe('the close', () => {
  it('compares the count with all money that the session took in and gave out', async () => {
    const halves = [
      { methodCode: 'cash', amount: 30 },
      { methodCode: 'card', amount: 20 },
    ];
    await sell([payment('cash', 220)]);
    await sell([payment('cash', 50, { splits: halves })]);
    await sell([payment('cash', 70)], { status: 'voided' });
    await collect('cash', 40);
    await paySupplier('cash', 60);
    await move('out', 15);
    await refund([{ methodCode: 'cash', amount: 10 }]);
    await refund([{ methodCode: 'cash', amount: 33 }], 'till-2');

    const closed = await close(300);
    expect(closed).toMatchObject({
      status: 'closed',
      closedBy: 'cashier',
      expectedAmount: 305,
      countedAmount: 300,
      difference: -5,
      countedAmounts: [
        { methodCode: 'cash', amount: 300 },
        { methodCode: 'wallet_yape', amount: 0 },
      ],
    });
    expect(closed.breakdown).toMatchObject([
      { methodCode: 'cash', salesTotal: 250, collectionsTotal: 40, movementsTotal: -25, paymentsTotal: 60 },
      { methodCode: 'card', salesTotal: 20 },
      { methodCode: 'wallet_yape', expectedAmount: 0, countedAmount: 0 },
    ]);
    expect(closed.breakdown?.[1]).not.toHaveProperty('countedAmount');
    expect(await shop.readModelStore.listNotifications('shop', '')).toMatchObject([
      { notificationId: `cash:${session.sessionId}`, title: 'Faltante en caja', severity: 'warn' },
    ]);
    await expect(close(305)).rejects.toMatchObject({ code: 'cash_session_closed' });
  });

  it('keeps its figures, even if sales are voided later', async () => {
    const sale = (saleId: string, more = {}) =>
      aSale(saleId, { createdAt: shop.clock.nowISO(), payments: [payment('cash', 50)], ...more });
    const voided = (at: string) =>
      ({ status: 'voided', voided: { reason: 'Se equivocó', by: 'supervisor', at } }) as const;
    const mistake = sale('mistake', voided(shop.clock.nowISO()));
    for (const each of [sale('kept'), sale('far'), mistake]) await shop.readModelStore.saveSale(each);
    const closed = await close(200);
    expect(closed).toMatchObject({ expectedAmount: 200, voidedSaleIds: ['mistake'] });

    // One is voided the next day. The other was voided before the close, but at another till, and this till hears of it
    // later.
    await shop.readModelStore.saveSale({ ...sale('kept'), ...voided('2099-01-01T00:00:00.000Z') });
    await shop.readModelStore.saveSale({ ...sale('far'), ...voided(closed.openedAt) });
    const ledger = await getCashSessionLedger(shop, { ...cashier(), sessionId: session.sessionId });
    expect(ledger.filter((row) => row.voided).map(({ link }) => link?.id)).toEqual(['mistake']);
    expect(buildCashMethodBreakdown(closed, DEFAULT_PAYMENT_METHODS, ledger)[0]?.expectedAmount).toBe(200);
    const day = { from: closed.openedAt, to: shop.clock.nowISO() };
    expect(await getVentasDelDia(shop, { ...shop.as('supervisor'), ...day })).toMatchObject({
      total: 100,
      turnos: [{ ventas: 2 }],
    });

    // Older shifts lack the list of voided sales. There the time at which a sale was voided decides.
    const { voidedSaleIds, ...older } = closed;
    await shop.readModelStore.saveCashSession(older);
    const rows = await getCashSessionLedger(shop, { ...cashier(), sessionId: session.sessionId });
    expect(rows.filter((row) => row.voided)).toHaveLength(2);
  });

  it('counts the returns, even if the till’s clock was a day ahead at the opening', async () => {
    const tomorrow = new Date(Date.parse(session.openedAt) + 86_400_000).toISOString();
    await shop.readModelStore.saveCashSession({ ...session, openedAt: tomorrow });
    await refund([
      { methodCode: 'cash', amount: 20 },
      { methodCode: 'card', amount: 5 },
    ]);
    const ledger = await getCashSessionLedger(shop, { ...cashier(), sessionId: session.sessionId });
    expect(ledger.map(({ kind, amount }) => [kind, amount])).toEqual([['return', -25]]);
  });

  it('counts no return of the shift before, though the till’s clock was put back since', async () => {
    let now = Date.now();
    const clock = { nowISO: () => new Date(now++).toISOString() };
    const till = await createTestShop({ clock });
    const by = { ...till.as('supervisor'), terminalSeries: '01' };
    await stockProduct(till, 'arroz', 9);
    const { sessionId } = await openCashSession(till, { ...by, openingAmount: 50 });
    const { saleId } = await ringUp(till, [units('arroz', 2)]);
    const refunds = [{ methodCode: 'cash', amount: 10 }];
    await devolverVenta(till, { ...by, saleId, lines: [{ saleLineIndex: 0, quantity: 1 }], refunds });
    expect(await closeCashSession(till, { ...by, sessionId, countedAmount: 60 })).toMatchObject({ difference: 0 });
    now -= 20 * 60_000;
    const next = await openCashSession(till, { ...by, openingAmount: 60 });
    expect(await closeCashSession(till, { ...by, ...next, countedAmount: 60 })).toMatchObject({ difference: 0 });
  });

  it('is allowed only to the worker who opened the till, or to a supervisor', async () => {
    await expect(close(100, undefined, shop.as('cashier', { userId: 'luis' }))).rejects.toMatchObject({
      code: 'insufficient_permissions',
    });
    expect(await close(100, undefined, shop.as('supervisor'))).toMatchObject({ difference: 0 });
    expect(await shop.readModelStore.listNotifications('shop', '')).toEqual([]);
  });

  it.each([
    [0, [{ methodCode: 'card', amount: 1 }], 'card no lleva saldo de turno: no se le puede declarar arqueo.'],
    [0, [{ methodCode: 'wallet_yape', amount: -1 }], 'El saldo declarado de Yape no puede ser negativo.'],
    [Number.NaN, undefined, 'El saldo declarado no puede ser negativo.'],
  ])('refuses %d with %j', async (amount, amounts, message) => {
    await expect(close(amount, amounts)).rejects.toThrow(message);
  });

  it('counts a second drawer, even one that was switched off during the shift', async () => {
    await shop.configure({ paymentMethods: [...DEFAULT_PAYMENT_METHODS, SAFE] });
    await close(100);
    session = await openCashSession(shop, {
      ...cashier(),
      openingAmount: 100,
      openingAmounts: [{ methodCode: 'safe', amount: 50 }],
    });
    await sell([payment('cash', 200), payment('safe', 30)]);
    const [overview] = await listOpenCashSessionsOverview(shop, shop.as('supervisor'));
    expect(overview).toMatchObject({ expectedCash: 380, salesCount: 1, salesTotal: 230, locationId: 'tienda' });

    await shop.configure({ paymentMethods: [...DEFAULT_PAYMENT_METHODS, { ...SAFE, active: false }] });
    expect(await close(380)).toMatchObject({ expectedAmount: 380, countedAmount: 380, difference: 0 });
  });
});

/**
 * What an owner relies on: the drawer holds the amount that the screen of the running shift, the supervisor's overview
 * and the close show, whatever happened before.
 */
it('the expected cash is what is in the drawer, at every moment and on every screen', async () => {
  const methods = [...DEFAULT_PAYMENT_METHODS, SAFE];
  const inDrawer = (parts: MethodAmount[]) =>
    parts
      .filter(({ methodCode }) => ['cash', 'safe'].includes(methodCode))
      .reduce((sum, { amount }) => sum + amount, 0);

  const amount = fc.integer({ min: 1, max: 50_000 }).map((cents) => cents / 100);
  const part = fc.record({ methodCode: fc.constantFrom('cash', 'safe', 'wallet_yape', 'card'), amount });
  const parts = fc.uniqueArray(part, { selector: ({ methodCode }) => methodCode, minLength: 1, maxLength: 3 });
  const step = fc.record({
    what: fc.constantFrom('sale', 'split', 'voided', 'advance', 'collection', 'supplier', 'in', 'out', 'refund', 'far'),
    parts,
  });

  /** Does what the step says and returns how much cash it put into the drawer. */
  const act = async ({ what, parts: [first, ...rest] }: { what: string; parts: MethodAmount[] }) => {
    if (!first) return 0;
    const all = [first, ...rest];
    const whole = payment('mixed', roundMoney(all.reduce((sum, each) => sum + each.amount, 0)), { splits: all });
    const { methodCode } = first;
    switch (what) {
      case 'sale':
        await sell(all.map((each) => payment(each.methodCode, each.amount)));
        return inDrawer(all);
      case 'split':
        await sell([whole]);
        return inDrawer(all);
      case 'voided':
        await sell([whole], { status: 'voided' });
        return 0;
      case 'advance': {
        const withCredit = {
          ...whole,
          amount: whole.amount + 9,
          splits: [...all, { methodCode: 'credit', amount: 9 }],
        };
        const { at, sessionId } = whole;
        const advances = [{ advanceId: 'a', documentNumber: 'AD-1', amount: whole.amount, at, by: 'ana', sessionId }];
        await sell([withCredit], { status: 'open', advances });
        return inDrawer(all);
      }
      case 'collection':
        await collect(methodCode, first.amount);
        return inDrawer([first]);
      case 'supplier':
        await paySupplier(methodCode, first.amount);
        return -inDrawer([first]);
      case 'refund':
        await refund(all);
        return -inDrawer(all);
      case 'far':
        await refund(all, 'till-2');
        return 0;
      default: {
        if (methodCode === 'card') return 0;
        const type = what === 'in' ? 'in' : 'out';
        await move(type, first.amount, { methodCode, reference: '1' });
        return type === 'in' ? inDrawer([first]) : -inDrawer([first]);
      }
    }
  };

  await fc.assert(
    fc.asyncProperty(fc.array(step, { maxLength: 12 }), async (steps) => {
      shop = await createTestShop({ config: { paymentMethods: methods } });
      const openingAmounts = [{ methodCode: 'safe', amount: 20.05 }];
      session = await openCashSession(shop, { ...cashier(), openingAmount: 80.1, openingAmounts });
      let drawer = 100.15;
      for (const each of steps) {
        drawer = roundMoney(drawer + (await act(each)));
        const ledger = await getCashSessionLedger(shop, { ...cashier(), sessionId: session.sessionId });
        expect(expectedCash(buildCashMethodBreakdown(session, methods, ledger))).toBe(drawer);
        const [overview] = await listOpenCashSessionsOverview(shop, shop.as('supervisor'));
        expect(overview?.expectedCash).toBe(drawer);
      }
      expect((await close(0)).expectedAmount).toBe(drawer);
    }),
    { numRuns: 30 },
  );
});
