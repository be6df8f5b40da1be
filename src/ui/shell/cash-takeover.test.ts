import { expect, test } from 'vitest';
import { h } from 'vue';
import type { CashTakeover } from '../../core/types/workers';
import { createTestApp, openTestWindow } from '../stores/testing';
import { useCashTakeover } from './cash-takeover';

test("nobody is told any longer that they charge into another's till once it is closed", async () => {
  let opener: CashTakeover | null = { cashierId: 'eva', name: 'Eva' };
  const { push, changed } = await openTestWindow({ cashTakeover: () => opener });
  await push({ activeWorker: { userId: 'rosa', name: 'Rosa', role: 'admin', permissions: [] } });
  let takeover: ReturnType<typeof useCashTakeover> | undefined;
  const app = createTestApp({
    setup() {
      takeover = useCashTakeover();
      return () => h('p');
    },
  });
  app.mount({ parent: null });
  await expect.poll(() => takeover?.owner.value?.name).toBe('Eva');

  opener = null;
  await changed('cash_session');
  expect(takeover?.owner.value).toBeUndefined();
  app.unmount();
});
