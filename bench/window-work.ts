import type { Page } from 'playwright-core';
import { openForReading } from '../src/core/adapters/sqlite/adapters';
import { fold } from '../src/core/domain/text';
import type { ProductReadModel } from '../src/core/types/products';
import type { SaleReadModel } from '../src/core/types/sales';
import { Chance } from './chance';
import { skuOf } from './goods';
import { saleLineOf, TENANT_ID } from './history';

export const VIEWS = [
  'scan to line',
  'key to results',
  'a receipt',
  'the held sales',
  'the cash tab',
  'the kardex of the best-selling product',
  'the notifications',
] as const;
export type View = (typeof VIEWS)[number];

/** Straight from the file: the terminal itself never hands out its whole catalogue again. */
async function bestSellers(dbPath: string) {
  const { db, readModelStore: store } = openForReading(dbPath);
  const found: ProductReadModel[] = [];
  for (let number = 0; number < 300; number++) {
    const product = await store.getProductBySku(TENANT_ID, skuOf(number));
    const [balance] = product ? await store.listStockBalancesByProduct(TENANT_ID, product.productId) : [];
    if (product && balance && balance.quantity > 20) found.push(product);
  }
  db.close();
  return found;
}

/** Somebody at work in the window of a large shop. */
export async function openWindow(page: Page, dbPath: string) {
  const chance = new Chance(13);
  const products = await bestSellers(dbPath);
  const someProduct = () => chance.oneOf(products);
  const ask = (operation: string, payload: unknown) =>
    page.evaluate(([name, sent]) => coreApi.invoke(`core:${name}`, sent), [operation, payload] as const);
  const timeAsking = (operation: string, payload: unknown) => page.evaluate(timeRequest, [operation, payload] as const);

  const search = page.getByLabel('Buscar producto');
  async function timeKey(key: string) {
    const timer = await page.evaluateHandle(awaitKey, key === 'Enter' ? 'keydown' : 'input');
    await page.keyboard.press(key);
    return timer.evaluate(({ work }) => work);
  }
  async function scan() {
    await page.keyboard.insertText(someProduct().gtin ?? '');
    return timeKey('Enter');
  }
  const closeTab = () => page.locator('.tab.is-active .tab__close').click();
  /** Opens a screen from the rail and closes it again. */
  const opening = (label: string, content: string) => async () => {
    const time = await page.evaluate(timeClick, [`.navitem[title="${label}"]`, content] as const);
    await closeTab();
    return time;
  };

  async function sell(lines: number) {
    const items = [...new Set(Array.from({ length: lines }, someProduct))].map((product) => saleLineOf(product, 1));
    const { saleId, totals } = (await ask('createSale', { items })) as SaleReadModel;
    await ask('addPayment', { saleId, payment: { methodCode: 'cash', amount: totals.total } });
  }

  const views: Record<View, () => Promise<number>> = {
    async 'scan to line'() {
      // While one product waits with its quantity, the next scan makes it a line.
      if (await search.isVisible()) {
        await search.focus();
        await scan();
      }
      return scan();
    },
    async 'key to results'() {
      if (!(await search.isVisible())) await page.keyboard.press('Escape');
      const name = fold(someProduct().name);
      await search.fill(name.slice(0, 3));
      const time = await timeKey(name.charAt(3));
      await search.fill('');
      return time;
    },
    async 'a receipt'() {
      await page.locator('.navitem[title="Caja"]').click();
      await page.getByRole('tab', { name: 'Movimientos' }).click();
      await page.locator('.doc-ref').first().waitFor();
      const time = await page.evaluate(timeClick, ['.doc-ref', '.rcpt__lines'] as const);
      await closeTab();
      await closeTab();
      return time;
    },
    'the held sales': opening('En espera', '.esp__btn'),
    'the cash tab': opening('Caja', '.caja__method'),
    'the kardex of the best-selling product': () =>
      timeAsking('getProductLedger', { productId: products[0]?.productId, latest: 200 }),
    async 'the notifications'() {
      await sell(1); // what was known before isn't good any more
      return timeAsking('getNotifications', {});
    },
  };

  return {
    time: (view: View) => views[view](),
    async workADay() {
      for (let sale = 0; sale < 160; sale++) {
        await sell(6);
        if (sale % 20 === 0) for (const view of VIEWS) await views[view]();
      }
    },
  };
}

/** Runs in the page. */
async function timeRequest([operation, payload]: readonly [string, unknown]) {
  const begin = performance.now();
  await coreApi.invoke(`core:${operation}`, payload);
  return performance.now() - begin;
}

/** Runs in the page: from the click until the content stands there, laid out. */
async function timeClick([target, content]: readonly [string, string]) {
  const begin = performance.now();
  document.querySelector<HTMLElement>(target)?.click();
  await new Promise<void>((resolve) => {
    const look = () => {
      if (!document.querySelector(content)) return;
      observer.disconnect();
      resolve();
    };
    const observer = new MutationObserver(look);
    observer.observe(document.body, { childList: true, subtree: true, attributes: true });
    look();
  });
  document.body.getBoundingClientRect();
  return performance.now() - begin;
}

/**
 * Runs in the page: how long it works for the next key, until the outcome is drawn. The wait for the next frame, up to
 * 16 ms, is the screen's own and left out.
 */
function awaitKey(event: string) {
  const work = new Promise<number>((resolve) => {
    const onKey = () => {
      const begin = performance.now();
      let handled = 0;
      window.addEventListener(event, () => (handled = performance.now() - begin), { once: true });
      requestAnimationFrame(() => {
        const frame = performance.now();
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => resolve(handled + performance.now() - frame);
        port2.postMessage(null);
      });
    };
    window.addEventListener(event, onKey, { capture: true, once: true });
  });
  return { work };
}
