import fc from 'fast-check';
import { expect, it } from 'vitest';
import { exchange, openTills } from '../../testing/random-days';
import { sell, units } from '../../testing/selling';
import type { TestShop } from '../../testing/shop';
import { devolverVenta } from '../documents/returns';
import { finalizeDraftLandedCost, saveDraftLandedCost } from '../purchasing/landed-costs';
import { recordIncompleteReceipt } from '../purchasing/receptions';
import { cancelSupplierInvoice, createSupplierInvoice } from '../purchasing/supplier-invoices';
import { getProfitability } from '../reports/profitability';
import { voidSale } from '../sales/void-sale';
import { getProductLedger } from './inventory-views';
import { transferStock } from './transfers';

/*
 * Sixty units of each product come before their price is known. The tills hear of each other only now and then. They
 * sell these goods, take them back and carry them to the warehouse. They enter, cancel and correct invoices, and spread
 * freights, sometimes the same ones. In the end each unit costs what its latest documents say, whichever till sold it
 * and whatever that till knew.
 */

const CAME = 60;
const GOODS = { arroz: {}, yogur: { lotCode: 'L1', expiresAt: '2099-01-01' } } as const;

const step = fc.record({
  what: fc.constantFrom(
    'sell',
    'sell',
    'void',
    'return',
    'carry',
    'invoice',
    'invoice',
    'cancel',
    'draft',
    'spread',
    'spread',
  ),
  at: fc.nat(2),
  productId: fc.constantFrom(...(Object.keys(GOODS) as (keyof typeof GOODS)[])),
  quantity: fc.integer({ min: 1, max: 2 }),
  cost: fc.integer({ min: 1, max: 20 }),
  pick: fc.nat(5),
});
type Step = typeof step extends fc.Arbitrary<infer Value> ? Value : never;

/** What an accountant would write down about one product. */
interface Own {
  purchaseId: string;
  price: number;
  sold: number;
  freights: Map<string, number>;
}

class Company {
  readonly books = new Map<string, Own>();
  private readonly sales: { saleId: string; till: TestShop; own: Own; quantity: number }[] = [];
  private papers = 0;

  constructor(readonly tills: TestShop[]) {}

  async receive() {
    const [till = expect.unreachable()] = this.tills;
    for (const [productId, traces] of Object.entries(GOODS)) {
      const lines = [{ productId, quantity: CAME, unitCost: 0, ...traces }];
      const who = { ...till.as('supervisor'), terminalSeries: '01', locationId: 'tienda' };
      const { purchaseId } = await recordIncompleteReceipt(till, { ...who, lines });
      this.books.set(productId, { purchaseId, price: 0, sold: 0, freights: new Map() });
    }
  }

  async act({ what, at, productId, quantity, cost, pick }: Step) {
    const till = this.tills[at] ?? expect.unreachable();
    const own = this.books.get(productId) ?? expect.unreachable();
    const { purchaseId, freights } = own;
    const store = till.readModelStore;
    const who = { ...till.as('supervisor'), terminalSeries: `0${at + 1}` };
    const one = <Found>(found: readonly Found[]) => found[pick % Math.max(1, found.length)];
    if (what === 'sell') {
      const { saleId } = await sell(till, [units(productId, quantity)], { terminalSeries: who.terminalSeries });
      this.sales.push({ saleId, till, own, quantity });
      own.sold += quantity;
    } else if (what === 'void') {
      const sale = one(this.sales.filter((known) => known.till === till));
      if (!sale) return;
      await voidSale(till, { ...who, saleId: sale.saleId, reason: 'Se arrepintió' });
      this.sales.splice(this.sales.indexOf(sale), 1);
      sale.own.sold -= sale.quantity;
    } else if (what === 'return') {
      const sale = one(this.sales.filter((known) => known.till === till));
      if (!sale) return;
      await devolverVenta(till, { ...who, saleId: sale.saleId, lines: [{ saleLineIndex: 0, quantity: 1 }] });
      sale.quantity -= 1;
      sale.own.sold -= 1;
    } else if (what === 'carry') {
      const route = { sourceLocationId: 'tienda', destinationLocationId: 'almacen', reason: 'Guardar' };
      await transferStock(till, { ...who, ...route, lines: [{ productId, quantity }] });
    } else if (what === 'invoice') {
      const line = { productId, sku: productId, name: productId, quantity: CAME, unitPrice: cost, taxRate: 0.18 };
      await createSupplierInvoice(till, {
        ...who,
        supplierId: 'lima',
        receiptIds: [purchaseId],
        lines: [{ ...line, lineTotal: CAME * cost }],
        serie: 'F001',
        correlativo: String(++this.papers),
        issueDate: '2026-03-01',
        paymentTerms: 'credit',
        totals: { subtotal: CAME * cost, taxTotal: 0, total: CAME * cost },
      });
      own.price = cost;
    } else if (what === 'cancel') {
      const invoices = (await store.listSupplierInvoices('shop')).filter(({ status }) => status === 'posted');
      await cancelSupplierInvoice(till, { ...who, invoiceId: one(invoices)?.invoiceId ?? '', reason: 'Mal digitada' });
    } else {
      const drafts = (await store.listLandedCosts('shop')).filter(
        ({ status, purchaseIds }) => status === 'draft' && purchaseIds.includes(purchaseId),
      );
      const lines = [{ concept: 'Flete', amount: cost * CAME, hasInvoice: false }];
      const known = what === 'spread' ? one(drafts) : undefined;
      const landedCostId = known?.landedCostId;
      const draft = await saveDraftLandedCost(till, { ...who, landedCostId, purchaseIds: [purchaseId], lines });
      if (what === 'draft') return;
      await finalizeDraftLandedCost(till, { ...who, landedCostId: draft.landedCostId });
      freights.set(draft.landedCostId, cost);
    }
  }
}

const { RUNS } = process.env;

it('each unit costs what its latest documents say, whichever till sold it', async () => {
  const days = fc.array(fc.array(step, { maxLength: 10, size: 'max' }), { minLength: 1, maxLength: 4, size: 'max' });
  await fc.assert(
    fc.asyncProperty(days, fc.infiniteStream(fc.nat()), async (apart, chance) => {
      const company = new Company(await openTills(3, { receiptApprovalMode: 'off', saleNegativePolicy: 'block' }));
      const { tills, books } = company;
      await company.receive();
      for (const day of [[], ...apart]) {
        for (const deed of day) {
          await company.act(deed).catch((error) => expect(error).toHaveProperty('name', 'DomainError'));
        }
        await exchange(tills, () => chance.next().value);
        for (const till of tills) {
          const { rows } = await getProfitability(till, 'shop');
          for (const [productId, { price, sold, freights }] of books) {
            const cost = price + [...freights.values()].reduce((sum, freight) => sum + freight, 0);
            const { cost: costed = 0, costAdjustment = 0 } = rows.find((row) => row.productId === productId) ?? {};
            const [latest] = (await getProductLedger(till, 'shop', productId)).rows;
            expect({ sold: costed + costAdjustment, stock: latest?.balanceValue }).toEqual({
              sold: expect.closeTo(sold * cost, 1),
              stock: expect.closeTo((CAME - sold) * cost, 1),
            });
          }
        }
      }
    }),
    RUNS ? { numRuns: Number(RUNS) } : { numRuns: 15, seed: 7 },
  );
}, 1_200_000);
