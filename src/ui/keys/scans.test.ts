import { afterAll, beforeEach, expect, it, vi } from 'vitest';
import { h } from 'vue';
import { createTestApp } from '../stores/testing';
import { useTabsStore } from '../tabs/useTabsStore';
import { handScan, scanNotices, useScans } from './scans';

const dialog = { checkVisibility: () => true, contains: () => false };
let dialogs: object[] = [];
Object.assign(globalThis, { document: { querySelectorAll: () => dialogs } });
vi.useFakeTimers();
afterAll(() => vi.useRealTimers());

const tabs = useTabsStore();
const told = () => [...scanNotices.keys()];
let taken: string[] = [];

/** The screen in front is drawn. */
function draw(isBusy?: () => boolean) {
  const screen = {
    setup() {
      useScans((code) => void taken.push(code), { isBusy });
      return () => h('p');
    },
  };
  const app = createTestApp(screen);
  app.mount({ parent: null });
  return app;
}

beforeEach(() => {
  scanNotices.clear();
  dialogs = [];
  taken = [];
  tabs.reset();
  tabs.openTool('catalogo');
});

it('keeps what is scanned before the screen stands that was just opened, in its order', async () => {
  void handScan('first');
  void handScan('second');
  await vi.advanceTimersByTimeAsync(300);
  const screen = draw();
  void handScan('third');
  await vi.advanceTimersByTimeAsync(100);
  screen.unmount();
  expect([taken, told()]).toEqual([['first', 'second', 'third'], []]);
});

it('says so where a screen has no use for codes, and at once where a dialog has none', async () => {
  void handScan('123');
  await vi.advanceTimersByTimeAsync(600);
  expect(told()).toEqual(['El código 123 no se usa aquí.']);
  dialogs = [dialog];
  void handScan('456');
  await vi.advanceTimersByTimeAsync(0);
  expect(told()).toContain('El código 456 no se usa aquí.');
});

it('says no longer that a code is of no use once a screen has taken it', async () => {
  void handScan('123');
  await vi.advanceTimersByTimeAsync(600);
  const screen = draw();
  void handScan('123');
  await vi.advanceTimersByTimeAsync(0);
  screen.unmount();
  expect([taken, told()]).toEqual([['123'], []]);
});

it('keeps a code from the screen behind a dialog that closes right after it', async () => {
  const screen = draw();
  dialogs = [dialog];
  void handScan('123');
  dialogs = [];
  await vi.advanceTimersByTimeAsync(50);
  screen.unmount();
  expect([taken, told()]).toEqual([[], ['El código 123 no se usa aquí.']]);
});

it('gives nothing to the screen of another tab than the one it was scanned into', async () => {
  void handScan('123');
  await vi.advanceTimersByTimeAsync(100);
  tabs.newDoc('venta');
  const sale = draw();
  await vi.advanceTimersByTimeAsync(600);
  sale.unmount();
  expect([taken, told()]).toEqual([[], ['El código 123 no se usa aquí.']]);
});

it('keeps what is scanned while a sale is saved, in its order, but not for somebody who goes to another tab meanwhile', async () => {
  let isSaving = true;
  const screen = draw(() => isSaving);
  void handScan('first');
  void handScan('second');
  await vi.advanceTimersByTimeAsync(3000);
  expect(taken).toEqual([]);
  isSaving = false;
  await vi.advanceTimersByTimeAsync(50);
  expect(taken).toEqual(['first', 'second']);

  isSaving = true;
  void handScan('third');
  tabs.newDoc('venta');
  isSaving = false;
  await vi.advanceTimersByTimeAsync(50);
  screen.unmount();
  expect([taken, told()]).toEqual([['first', 'second'], ['El código third no se usa aquí.']]);
});
