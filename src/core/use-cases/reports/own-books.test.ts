import fc from 'fast-check';
import { expect, it } from 'vitest';
import { openTestTill, sell, stockProduct, units } from '../../testing/selling';
import { createTestShop, type TestShop } from '../../testing/shop';
import type { SaleReadModel } from '../../types/sales';
import { devolverVenta } from '../documents/returns';
import { updateReceivedPurchaseItemCost } from '../purchasing/reception-corrections';
import { recordIncompleteReceipt } from '../purchasing/receptions';
import { updatePolicies } from '../settings/tenant-config';
import { createAdjustment } from '../stock/adjustments';
import { getProfitability } from './profitability';

/*
 * Compares a month's profit by product with the books of an accountant who knows nothing of the program. In these books
 * goods leave in the order in which they came, at what was paid for them. If the business gets the IGV of its purchases
 * back, that isn't a cost.
 */

/** The price of every product, with IGV. */
const PRICE = 10;

/** What each of the goods that came together costs. */
interface UnitCost {
  paid: number;
  /** Without the IGV that came back when they were bought. */
  net: number;
}

/**
 * Goods that came in together: how many are left, and how many were sold. Goods that a customer brings back are a new
 * batch, with the same cost as before.
 */
interface Batch {
  cost: UnitCost;
  left: number;
  gone: number;
}

interface Sold {
  sale: SaleReadModel;
  slices: { quantity: number; batch: Batch }[];
  back: number;
  hasCredit: boolean;
}

/** What the report should say of one product. */
class Ledger {
  readonly batches: Batch[] = [];
  readonly sales: Sold[] = [];
  units = 0;
  charged = 0;
  paid = 0;
  /** Without IGV for sales on days on which the business gets IGV back. */
  earned = 0;

  enter(quantity: number, paid: number, hasCredit: boolean) {
    const cost = { paid, net: hasCredit ? paid / 1.18 : paid };
    this.batches.push({ cost, left: quantity, gone: 0 });
    return cost;
  }

  take(quantity: number) {
    const slices: Sold['slices'] = [];
    let wanted = quantity;
    for (const batch of this.batches) {
      const taken = Math.min(batch.left, wanted);
      batch.left -= taken;
      batch.gone += taken;
      wanted -= taken;
      if (taken > 0) slices.push({ quantity: taken, batch });
    }
    return slices;
  }

  /** Books goods that leave for a customer, or with the sign -1 goods that come back. */
  book(slices: Sold['slices'], hasCredit: boolean, sign: 1 | -1) {
    for (const { quantity, batch } of slices) {
      const { paid, net } = batch.cost;
      this.units += sign * quantity;
      this.charged += sign * quantity * PRICE;
      this.paid += sign * quantity * paid;
      this.earned += sign * quantity * (hasCredit ? PRICE / 1.18 - net : PRICE - paid);
    }
  }

  comesBack(sold: Sold, quantity: number) {
    const slices: Sold['slices'] = [];
    for (const slice of sold.slices) {
      const taken = Math.min(slice.quantity, quantity - slices.reduce((sum, one) => sum + one.quantity, 0));
      slice.quantity -= taken;
      if (taken > 0) slices.push({ ...slice, quantity: taken });
    }
    this.book(slices, sold.hasCredit, -1);
    for (const { quantity, batch } of slices) {
      batch.gone -= quantity;
      this.batches.push({ cost: batch.cost, left: quantity, gone: 0 });
    }
  }

  /** The invoice says another price than the estimate. */
  reprice(cost: UnitCost, paid: number, hasCredit: boolean) {
    const net = hasCredit ? paid / 1.18 : paid;
    const gone = this.batches.reduce((sum, batch) => sum + (batch.cost === cost ? batch.gone : 0), 0);
    this.paid += gone * (paid - cost.paid);
    this.earned -= gone * (hasCredit ? net - cost.net : paid - cost.paid);
    Object.assign(cost, { paid, net });
  }
}

const KINDS = ['load', 'find', 'buy', 'buy', 'invoice', 'invoice', 'sell', 'sell', 'sell', 'return', 'rus'] as const;
const step = fc.record({
  kind: fc.constantFrom(...KINDS),
  productId: fc.constantFrom('arroz', 'sal'),
  quantity: fc.integer({ min: 1, max: 12 }),
  /** In soles, with IGV. */
  paid: fc.integer({ min: 100, max: 900 }).map((cents) => cents / 100),
  which: fc.nat(20),
});

type Deed = typeof step extends fc.Arbitrary<infer Value> ? Value : never;

class Month {
  private readonly ledgers = new Map([
    ['arroz', new Ledger()],
    ['sal', new Ledger()],
  ]);
  private readonly unpriced: { productId: string; purchaseId: string; cost: UnitCost }[] = [];
  private hasCredit = true;

  constructor(private readonly shop: TestShop) {}

  /** The cost that the window stores when somebody types what was paid. */
  private readonly stored = (paid: number) => (this.hasCredit ? paid / 1.18 : paid);

  async play({ kind, productId, quantity, paid, which }: Deed) {
    const { shop, hasCredit } = this;
    const who = { ...shop.as('admin'), terminalSeries: '01' };
    const ledger = this.ledgers.get(productId) ?? expect.unreachable();
    const unitCost = this.stored(paid);
    if (kind === 'load' || kind === 'find') {
      const counted =
        kind === 'load' ? { countLines: [{ quantity, conversionFactor: 1 }] } : { deltaBaseQty: quantity };
      const reason = kind === 'load' ? 'saldo_inicial' : 'ajuste_manual';
      await createAdjustment(shop, {
        ...who,
        locationId: 'tienda',
        reason,
        items: [{ productId, unitCost, ...counted }],
      });
      ledger.enter(quantity, paid, hasCredit);
    } else if (kind === 'buy') {
      const lines = [{ productId, quantity, unitCost }];
      const { purchaseId } = await recordIncompleteReceipt(shop, { ...who, locationId: 'tienda', lines });
      this.unpriced.push({ productId, purchaseId, cost: ledger.enter(quantity, paid, hasCredit) });
    } else if (kind === 'invoice') {
      const [reception] = this.unpriced.splice(which % Math.max(1, this.unpriced.length), 1);
      if (!reception) return;
      const { purchaseId, cost } = reception;
      const price = { newUnitCost: unitCost, newTaxRate: hasCredit ? 0.18 : 0 };
      await updateReceivedPurchaseItemCost(shop, { ...who, purchaseId, lineIndex: 0, ...price });
      this.ledgers.get(reception.productId)?.reprice(cost, paid, hasCredit);
    } else if (kind === 'sell') {
      if (ledger.batches.reduce((sum, { left }) => sum + left, 0) < quantity) return;
      const sale = await sell(shop, [units(productId, quantity)]);
      const slices = ledger.take(quantity);
      ledger.book(slices, hasCredit, 1);
      ledger.sales.push({ sale, slices, back: 0, hasCredit });
    } else if (kind === 'return') {
      const sold = ledger.sales[which % Math.max(1, ledger.sales.length)];
      const left = (sold?.sale.items[0]?.quantity ?? 0) - (sold?.back ?? 0);
      const back = Math.min(quantity, left);
      if (!sold || back === 0) return;
      const lines = [{ saleLineIndex: 0, quantity: back }];
      await devolverVenta(shop, { ...who, saleId: sold.sale.saleId, lines });
      sold.back += back;
      ledger.comesBack(sold, back);
    } else {
      await updatePolicies(shop, { ...who, taxRegime: 'rus' });
      this.hasCredit = false;
    }
  }

  /** The products for which the report differs from the books by more than the rounding of the lines. */
  async differences(cents: number) {
    const { rows } = await getProfitability(this.shop, 'shop');
    return [...this.ledgers].flatMap(([productId, { units: sold, charged, paid, earned }]) => {
      const row = rows.find((one) => one.productId === productId);
      const { unitsSold = 0, revenueGross = 0, margin = 0, cashMargin = row && Number.NaN } = row ?? {};
      const told = { sold: unitsSold, charged: revenueGross, earned: margin, cash: cashMargin ?? 0 };
      const known: typeof told = { sold, charged, earned, cash: charged - paid };
      const isOff = Object.entries(told).some(
        ([name, amount]) => !(Math.abs(amount - known[name as keyof typeof told]) < cents),
      );
      return isOff ? [{ productId, told, known }] : [];
    });
  }
}

it('each product earned what the accountant’s books say, even if invoices and tax regime come late', async () => {
  const rules = fc.record({ costMethod: fc.constantFrom('AVG', 'FIFO') } as const);
  const month = fc.array(step, { minLength: 5, maxLength: 30, size: 'max' });
  await fc.assert(
    fc.asyncProperty(rules, month, async (config, steps) => {
      const shop = await createTestShop({ config });
      await openTestTill(shop);
      for (const productId of ['arroz', 'sal']) await stockProduct(shop, productId, 0, { standardCost: 0 });
      const books = new Month(shop);
      for (const deed of steps) await books.play(deed);
      expect(await books.differences(0.02 + 0.02 * steps.length)).toEqual([]);
    }),
    process.env.RUNS ? { numRuns: Number(process.env.RUNS) } : { numRuns: 40, seed: 7 },
  );
}, 600_000);
