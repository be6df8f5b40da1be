import { expect, it } from 'vitest';
import { openPurchasingWindow } from '../pos/purchasing/testing';
import { useProductEntry } from './useProductEntry';

const { openScreen, knownProduct } = await openPurchasingWindow();
const unit = { unitCode: 'NIU', conversionFactor: 1, salePrice: 1 };
const box = { unitCode: 'BX', conversionFactor: 12, salePrice: 10, gtin: '17750182000120' };
await knownProduct('arroz', { gtin: '7750182000123', presentations: [unit, box] });
await knownProduct('leche', { gtin: '7750182000451' });

async function openEntry(cost?: number) {
  const added: unknown[] = [];
  const entry = await openScreen('recepcion-proveedor', {}, () =>
    useProductEntry({
      enterTakes: ['code', 'highlighted'],
      ...(cost !== undefined && { proposeCost: (_, factor) => ({ cost: cost * factor }) }),
      add: ({ product: { productId }, quantity, unitCode, unitCost, costTyped }) =>
        added.push([productId, quantity, unitCode, ...(cost === undefined ? [] : [unitCost, costTyped])]),
    }),
  );
  const scan = (text: string) => {
    entry.box.text = text;
    entry.box.onKey({ key: 'Enter', preventDefault: () => undefined } as KeyboardEvent);
  };
  return { entry, added, scan };
}

it('adds what waits as soon as the next code is scanned, in the field where the cursor stands', async () => {
  const { entry, added, scan } = await openEntry();
  scan('3*17750182000120');
  expect(entry.units).toBe(36);
  // The scanner types over the quantity.
  entry.settle();
  entry.quantity = '7750182000451';
  entry.enter('quantity');
  entry.settle();
  // Somebody typed a 5 first.
  entry.quantity = '57750182000123';
  entry.enter('quantity');
  entry.enter('quantity');
  expect(added).toEqual([
    ['arroz', 3, 'BX'],
    ['leche', 5, 'NIU'],
    ['arroz', 1, 'NIU'],
  ]);
});

it('never takes an unknown code for a quantity', async () => {
  const { entry, added, scan } = await openEntry();
  scan('leche');
  entry.quantity = '9999999999999';
  entry.enter('quantity');
  expect(added).toEqual([]);
  expect(entry.error).toBe('No hay ningún producto con el código 9999999999999.');
});

it('proposes the cost anew for another presentation, but never over a typed one', async () => {
  const { entry, added, scan } = await openEntry(0.5);
  scan('arroz');
  entry.presIndex = 1;
  expect(entry.costText).toBe('6');
  entry.confirm();
  scan('arroz');
  entry.costText = '0,45';
  entry.presIndex = 1;
  entry.confirm();
  expect(added).toEqual([
    ['arroz', 1, 'BX', 6, false],
    ['arroz', 1, 'BX', 0.45, true],
  ]);
});

it('takes a cost as the paper writes it, and none that nobody can read', async () => {
  const { entry, added, scan } = await openEntry(0.5);
  scan('leche');
  entry.costText = '12.5O';
  entry.enter('cost');
  expect(added).toEqual([]);
  entry.costText = '1,250.50';
  entry.enter('cost');
  expect(added).toEqual([['leche', 1, 'NIU', 1250.5, true]]);
});
