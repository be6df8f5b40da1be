import type { Page } from 'playwright-core';
import { fold } from '../src/core/domain/text';
import type { ProductReadModel } from '../src/core/types/products';
import type { SaleReadModel } from '../src/core/types/sales';
import { Chance } from './chance';
import { popularNumber } from './goods';
import { saleLineOf } from './history';

/** What a person sees of a large shop; each call does it once and answers the milliseconds. */
export async function windowWork(page: Page): Promise<Record<string, () => Promise<number>>> {
  const chance = new Chance(13);
  const ask = (operation: string, payload?: unknown) =>
    page.evaluate(([name, sent]) => coreApi.invoke(`core:${name}`, sent), [operation, payload] as const);
  const products = ((await ask('listProducts', false)) as ProductReadModel[]).sort((one, other) =>
    one.sku < other.sku ? -1 : 1,
  );
  const [bestSeller] = products;
  const someProduct = () => products[popularNumber(products.length, chance)] ?? chance.oneOf(products);
  const field = page.getByLabel('Buscar producto');
  const timeKey = async (key: string) => {
    const work = page.evaluate(workForKey, key === 'Enter' ? 'keydown' : 'input');
    await page.keyboard.press(key);
    return work;
  };
  const closeTab = () => page.locator('.tab.is-active .tab__close').click();

  /** Opens a screen from the rail and closes it again. */
  const opening = (label: string, content: string) => async () => {
    const time = await page.evaluate(timeClick, [`.navitem[title="${label}"]`, content] as const);
    await closeTab();
    return time;
  };

  return {
    async 'scan to line'() {
      await field.focus();
      await page.keyboard.insertText(someProduct().gtin ?? '');
      // The code's own Enter, then the one that takes the quantity of one.
      const found = await timeKey('Enter');
      return found + (await timeKey('Enter'));
    },
    async 'key to results'() {
      const name = fold(someProduct().name);
      await field.fill(name.slice(0, 3));
      const time = await timeKey(name.charAt(3));
      await field.fill('');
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
      page.evaluate(async (productId) => {
        const begin = performance.now();
        await coreApi.invoke('core:getProductLedger', { productId });
        return performance.now() - begin;
      }, bestSeller?.productId),
    async 'the notifications'() {
      // What was sold since may have raised new ones.
      await sell(1);
      const time = await page.evaluate(timeClick, ['[aria-label="Notificaciones"]', '.notif__item'] as const);
      await page.keyboard.press('Escape');
      return time;
    },
  };

  async function sell(lines: number) {
    const items = [...new Set(Array.from({ length: lines }, someProduct))].map((product) => saleLineOf(product, 1));
    const { saleId, totals } = (await ask('createSale', { items })) as SaleReadModel;
    await ask('addPayment', { saleId, payment: { methodCode: 'cash', amount: totals.total } });
  }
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
function workForKey(event: 'keydown' | 'input') {
  return new Promise<number>((resolve) => {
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
}
