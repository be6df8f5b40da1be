import { expect, it } from 'vitest';
import { openPurchasingWindow } from '../../purchasing/testing';
import { useCountEntry } from './useCountEntry';

const { openScreen, knownProduct } = await openPurchasingWindow();
const unit = { unitCode: 'NIU', conversionFactor: 1, salePrice: 1 };
const box = { unitCode: 'BX', conversionFactor: 12, salePrice: 10, gtin: '17750182000120' };
await knownProduct('arroz', { gtin: '7750182000123', presentations: [unit, box] });
await knownProduct('leche', { gtin: '7750182000451' });

async function openEntry(counts = true) {
  const added: unknown[] = [];
  const entry = await openScreen('ajuste-doc', {}, () =>
    useCountEntry({
      counts: () => counts,
      add: ({ product: { productId }, quantity, unitCode }) => added.push([productId, quantity, unitCode]),
    }),
  );
  return {
    entry,
    added,
    scan(code: string) {
      entry.box.text = code;
      entry.box.onKey({ key: 'Enter', preventDefault: () => undefined } as KeyboardEvent);
    },
    /** What ends up in the quantity, and the Enter behind it. */
    type(text: string) {
      entry.settle();
      entry.quantity = text;
      entry.enter('quantity');
    },
  };
}

it('counts on with every scan: another product ends the line, the same one is one more', async () => {
  const { added, entry, scan, type } = await openEntry();
  scan('7750182000123');
  type('7750182000123');
  expect(entry.quantity).toBe('2');
  type('187750182000451');
  type('0');
  expect(added).toEqual([
    ['arroz', 18, 'NIU'],
    ['leche', 0, 'NIU'],
  ]);
});

it('asks before it takes a box for a loose unit, or an unknown code for a quantity', async () => {
  const { added, entry, scan, type } = await openEntry();
  scan('17750182000120');
  type('7750182000451');
  expect(entry.error).toContain('Escaneaste un empaque');
  entry.presIndex = 1;
  type('3');
  scan('leche');
  type('187750999000000');
  expect(entry.error).toContain('No hay ningún producto con el código');
  type('-1');
  expect(entry.error).toBe('La cantidad contada no puede ser negativa.');
  expect(added).toEqual([['arroz', 3, 'BX']]);
});

it('takes a minus where goods may leave', async () => {
  const { added, scan, type } = await openEntry(false);
  scan('leche');
  type('-2');
  scan('leche');
  type('−1,5');
  // Broken ones, and the next product scanned right behind.
  scan('leche');
  type('-307750182000123');
  expect(added).toEqual([
    ['leche', -2, 'NIU'],
    ['leche', -1.5, 'NIU'],
    ['leche', -30, 'NIU'],
  ]);
});
