import fc from 'fast-check';
import { expect, it } from 'vitest';
import { openTestTill, sell, stockProduct, units } from '../../testing/selling';
import { createTestShop, type TestShop } from '../../testing/shop';
import type { CaptureCount, CountLineInput } from '../../types/adjustments';
import { projectEvent } from '../project/project-event';
import { createAdjustment } from './adjustments';
import { captureCount, resolveUnidentified } from './count-capture';
import { listCountDifferences } from './count-differences';
import { approveTakeProducts, closeInventoryTake, createInventoryTake } from './inventory-takes';
import { closeInitialLoad } from './locations';
import { recordStockEntry } from './stock-entries';

/*
 * The same product lies on a shelf, in a store room and in a box with an unknown code. Ana counts the shelf at one
 * till, Beto the rest at another. Meanwhile the shop sells from all three.
 */

const CODE = '7750182000123';
const SPOTS = ['shelf', 'storeRoom', 'box'] as const;
type Spot = (typeof SPOTS)[number];

interface Step {
  kind:
    | 'count'
    | 'mistype'
    | 'count again'
    | 'sell'
    | 'sell a day ahead'
    | 'deliver'
    | 'name the box'
    | 'register'
    | 'hear';
  spot: Spot;
  quantity: number;
}

async function hear(listener: TestShop, speaker: TestShop) {
  const news = await speaker.adapters.syncOutboxStore.listPending(10_000, 'shop');
  for (const event of news) {
    const received = JSON.parse(JSON.stringify(event));
    expect(await projectEvent(listener.readModelStore, received, listener.tenantConfigStore)).not.toBe('malformed');
  }
  await speaker.adapters.syncOutboxStore.markSynced(news.map(({ eventId }) => eventId));
}

const DAY_MS = 86_400_000;

async function openTills() {
  let now = Date.UTC(2026, 0, 5, 14);
  const clock = { ahead: 0, nowISO: () => new Date(now++ + clock.ahead).toISOString() };
  const open = async (terminalId: string) => {
    const config = { saleNegativePolicy: 'allow_provisional' } as const;
    const till = await createTestShop({ terminalId, clock, config });
    await openTestTill(till, terminalId);
    await stockProduct(till, 'arroz');
    return till;
  };
  return { first: await open('till-1'), second: await open('till-2'), clock };
}

/** The shop on the day of its count. `surplus` is how much more its books say than is there. */
async function openDay(there: Record<Spot, number>, surplus: number) {
  const { first, second, clock } = await openTills();
  const place = { productId: 'arroz', locationId: 'tienda' };
  const atFirst = { ...first.as('supervisor'), terminalSeries: '1' };
  const deliver = (quantity: number) => recordStockEntry(first, { ...atFirst, ...place, quantity, unitCost: 5 });
  await deliver(there.shelf + there.storeRoom + there.box + surplus);
  await closeInitialLoad(first, { ...atFirst, locationId: 'tienda' });
  const { takeId } = await createInventoryTake(first, {
    ...atFirst,
    type: 'conteo_fisico',
    locationIds: ['tienda'],
    startDate: '2026-01-05',
  });
  await hear(second, first);

  const sheets = new Map<TestShop, string>();
  /** For each spot, the quantity on its sheet and the one that lay there when it was first counted. */
  const written = new Map<Spot, { lineId: string; quantity: number; meant: number }>();
  const tillOf = (spot: Spot) => (spot === 'shelf' ? first : second);

  async function write(spot: Spot, quantity: number) {
    const till = tillOf(spot);
    const { lineId, meant } = written.get(spot) ?? { lineId: spot, meant: there[spot] };
    const line: CountLineInput = { lineId, quantity, conversionFactor: 1, location: spot };
    const found: Partial<CaptureCount> =
      spot === 'box'
        ? { unidentified: [{ code: CODE, quantity }] }
        : { items: [{ productId: 'arroz', countLines: [line] }] };
    const sheet = await captureCount(till, {
      ...till.as('stocker'),
      terminalSeries: till.terminalId.slice(-1),
      takeId,
      locationId: 'tienda',
      items: [],
      adjustmentId: sheets.get(till),
      ...found,
    });
    sheets.set(till, sheet.adjustmentId);
    written.set(spot, { lineId, quantity, meant });
  }

  const isRight = () => SPOTS.every((spot) => written.has(spot)) && mistyped().length === 0;
  const mistyped = () => [...written].filter(([, { quantity, meant }]) => quantity !== meant);
  /** If the books are wrong, a count finds the exact difference only if nothing moves until it is done. */
  let settled = false;
  const mayMove = () => surplus === 0 || written.size === 0 || isRight();
  const move = async (spot: Spot, quantity: number, how: () => Promise<unknown>) => {
    if (quantity === 0 || !mayMove()) return;
    await how();
    there[spot] += quantity;
    settled = surplus !== 0 && written.size > 0;
  };

  const steps: Record<Step['kind'], (spot: Spot, quantity: number) => Promise<unknown>> = {
    async count(wanted) {
      const spot = [wanted, ...SPOTS].find((one) => !written.has(one));
      if (spot) await write(spot, there[spot]);
    },
    mistype: async (spot, quantity) => written.has(spot) || spot === 'box' || write(spot, quantity),
    async 'count again'(spot) {
      const first = written.get(spot);
      if (!first || spot === 'box' || settled) return;
      // If by now as much is there as was mistyped, the line needs no correction.
      if (first.quantity === there[spot] && first.meant !== there[spot]) return;
      const corrected = write(spot, there[spot]);
      if (!registered) {
        await corrected;
        written.set(spot, { ...first, quantity: there[spot], meant: there[spot] });
        return;
      }
      // The correction is refused if this till knows that the line is registered. If it doesn't, the registration still
      // comes first.
      await corrected.catch((error) => expect(error).toHaveProperty('name', 'DomainError'));
      written.set(spot, first);
    },
    async sell(spot, quantity) {
      const sold = Math.min(quantity, there[spot]);
      const till = quantity % 2 === 0 ? first : second;
      const series = { terminalSeries: till.terminalId.slice(-1) };
      await move(spot, -sold, () => sell(till, [units('arroz', sold)], series, series));
    },
    /** The clocks are corrected before anything else happens, and both tills have heard of the sale by then. */
    async 'sell a day ahead'(spot, quantity) {
      // Nobody knows whether goods that are sold before the code has a product were counted with it. So the books are
      // believed, and this is only tried if they are right.
      if (surplus === 0) clock.ahead = DAY_MS;
      await steps.sell(spot, quantity);
      clock.ahead = 0;
      await hear(first, second);
      await hear(second, first);
    },
    deliver: (spot, quantity) => move(spot, quantity, () => deliver(quantity)),
    async 'name the box'() {
      await hear(first, second);
      const adjustmentId = sheets.get(second) ?? '';
      const sheet = await first.readModelStore.getAdjustmentById(adjustmentId);
      const line = sheet?.unidentified?.find((one) => !one.resolvedProductId);
      if (!line) return;
      await resolveUnidentified(first, { ...atFirst, adjustmentId, lineId: line.lineId, productId: 'arroz' });
    },
    async register() {
      if (!isRight()) return;
      await hear(first, second);
      await approveTakeProducts(first, { ...atFirst, takeId, productIds: ['arroz'] });
      registered = true;
    },
    hear: () => hear(second, first),
  };
  let registered = false;

  return {
    take: (step: Step) => steps[step.kind](step.spot, step.quantity),
    /** Counts what is missing, then registers and closes the take. */
    async end() {
      for (const spot of SPOTS) await steps.count(spot, 0);
      for (const [spot, { meant }] of mistyped()) await write(spot, meant);
      await steps['name the box']('box', 0);
      const [told] = await listCountDifferences(first, 'shop', sheets.get(first) ?? '');
      await steps.register('box', 0);
      await closeInventoryTake(first, { ...atFirst, takeId });
      await hear(second, first);
      const papers = [];
      for (const till of [first, second]) {
        for (const sheet of sheets.values()) papers.push(...(await listCountDifferences(till, 'shop', sheet)));
      }
      const stockAt = async ({ readModelStore: store }: TestShop) =>
        (await store.getStockBalance('shop', 'arroz', 'tienda'))?.quantity;
      return { told, papers, stock: [await stockAt(first), await stockAt(second)] };
    },
  };
}

const quantity = fc.integer({ min: 0, max: 9 });
const step: fc.Arbitrary<Step> = fc.record({
  kind: fc.constantFrom(
    ...(['count', 'count', 'count', 'count', 'mistype', 'count again', 'count again'] as const),
    ...(['sell', 'sell', 'sell', 'sell a day ahead', 'deliver'] as const),
    ...(['name the box', 'register', 'register', 'hear'] as const),
  ),
  spot: fc.constantFrom(...SPOTS),
  quantity,
});

it('sets the stock to what is there, and each sheet shows the same difference before it is booked and afterwards', async () => {
  await fc.assert(
    fc.asyncProperty(
      fc.record({ shelf: fc.integer({ min: 1, max: 9 }), storeRoom: quantity, box: quantity }),
      fc.constantFrom(0, 0, 3, 20),
      fc.array(step, { maxLength: 25, size: 'max' }),
      async (goods, surplus, steps) => {
        const there = { ...goods };
        const day = await openDay(there, surplus);
        for (const one of steps) await day.take(one);
        const { told, papers, stock } = await day.end();
        const left = there.shelf + there.storeRoom + there.box;
        expect(stock).toEqual([left, left]);
        expect(told?.difference).toBe(surplus === 0 ? 0 : -surplus);
        for (const { onPaper: _, ...said } of papers)
          expect(said).toEqual({ productId: 'arroz', counted: told?.counted, difference: told?.difference });
      },
    ),
    { numRuns: 50 },
  );
});

it.each([
  [60, 0],
  [57, -3],
])('a sale was dated a day ahead by a wrong clock, then %d are counted', async (counted, difference) => {
  const { first: till, clock } = await openTills();
  const who = { ...till.as('supervisor'), terminalSeries: '1', locationId: 'tienda' };
  await recordStockEntry(till, { ...who, productId: 'arroz', quantity: 100, unitCost: 5 });
  clock.ahead = DAY_MS;
  await sell(till, [units('arroz', 40)]);
  clock.ahead = 0;
  const items = [{ productId: 'arroz', countLines: [{ quantity: counted, conversionFactor: 1 }] }];
  const paper = await createAdjustment(till, { ...who, reason: 'conteo_fisico', items });
  expect(paper.items).toMatchObject([{ postedBaseQty: difference }]);
  expect((await till.readModelStore.getStockBalance('shop', 'arroz', 'tienda'))?.quantity).toBe(counted);
});
