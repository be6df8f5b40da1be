import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { h, KeepAlive, nextTick, ref } from 'vue';
import { createTestApp, openTestWindow } from '../stores/testing';
import { useReload } from './useReload';

const { push, changed } = await openTestWindow({});

let loads = 0;
let finish: ((failure?: Error) => void) | undefined;
let screen: ReturnType<typeof useReload>;
const front = ref<'list' | 'other'>('list');

const List = {
  setup() {
    const load = () =>
      new Promise<void>((resolve, reject) => {
        loads++;
        finish = (failure) => (failure ? reject(failure) : resolve());
      });
    screen = useReload(load, { areas: ['sale', 'customer'] });
    return () => h('p');
  },
};
const Other = { render: () => h('p') };

async function answer(failure?: Error) {
  finish?.(failure);
  await new Promise((resolve) => setTimeout(resolve));
}

beforeAll(() => {
  // Half past eleven at night in Lima.
  vi.useFakeTimers({ now: new Date('2026-03-06T04:30:00.000Z'), toFake: ['setInterval', 'Date'] });
  createTestApp({ render: () => h(KeepAlive, () => h(front.value === 'list' ? List : Other)) }).mount({ parent: null });
});

afterAll(() => vi.useRealTimers());

beforeEach(() => {
  loads = 0;
});

it('reads when the core is ready, and once more for all changes during a reading', async () => {
  expect(loads).toBe(0);
  await push({ isInitialized: true });
  expect([loads, screen.loading.value]).toEqual([1, true]);
  await changed('sale');
  await changed('sale', 'inventory');
  await changed('customer');
  expect(loads).toBe(1);
  await answer();
  expect(loads).toBe(2);
  await answer();
  expect([loads, screen.loading.value]).toEqual([2, false]);
});

it('lets a hidden screen wait until it is shown', async () => {
  front.value = 'other';
  await nextTick();
  await changed('sale');
  await changed('customer');
  expect(loads).toBe(0);
  front.value = 'list';
  await nextTick();
  expect(loads).toBe(1);
  await answer();
  front.value = 'other';
  await nextTick();
  front.value = 'list';
  await nextTick();
  expect(loads).toBe(1);
});

it('reads again only when the data that it shows have changed', async () => {
  await changed('product');
  await push({ dataVersion: 1 });
  expect(loads).toBe(0);
});

it('shows an error until a reading succeeds', async () => {
  void screen.reload();
  await answer(new Error('No hay conexión.'));
  expect(screen.error.value).toBe('No hay conexión.');
  void screen.reload();
  await answer();
  expect(screen.error.value).toBe('');
});

it('reads again on a new day, because “Hoy” then means another day', async () => {
  vi.advanceTimersByTime(29 * 60_000);
  await nextTick();
  expect(loads).toBe(0);
  vi.advanceTimersByTime(2 * 60_000);
  await nextTick();
  expect(loads).toBe(1);
  await answer();
});
