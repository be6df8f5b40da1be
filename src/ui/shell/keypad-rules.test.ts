import fc from 'fast-check';
import { expect, it } from 'vitest';
import { fieldLabel, panelPosition, textAfterKey } from './keypad-rules';

it.each([
  ['', '.', false, '0.'],
  ['12', '.', false, '12.'],
  ['1.5', '.', false, '1.5'],
  ['12', '.', true, '12'],
  ['0', '7', false, '7'],
  ['0.', '7', false, '0.7'],
  ['1.5', 'back', false, '1.'],
  ['', 'back', false, ''],
  ['', '±', false, '-'],
  ['-', '3', false, '-3'],
  ['30', '±', true, '-30'],
  ['-30', '±', false, '30'],
])('"%s" and the key %s', (text, key, onlyWhole, after) => {
  expect(textAfterKey(text, key, onlyWhole)).toBe(after);
});

const fieldAt = (top: number, left: number, width = 90) => ({ top, bottom: top + 40, left, right: left + width });

it.each([
  ['below the field', fieldAt(100, 50), { top: 148, left: 50 }],
  ['above it near the lower edge', fieldAt(500, 50), { top: 222, left: 50 }],
  ['inside the window to the right', fieldAt(100, 990), { top: 148, left: 740 }],
])('is placed %s', (_, field, place) => {
  expect(panelPosition(field, 1000, 600)).toMatchObject(place);
});

it('is placed beside a dialog, unless it would cover more than the dialog’s edge', () => {
  const field = fieldAt(300, 570);
  const beside = (top: number, left: number) =>
    panelPosition(field, 1180, 720, { dialog: { top, bottom: 660, left, right: 1180 - left } });
  expect(beside(170, 298)).toMatchObject({ top: 170, left: 38 });
  expect(beside(500, 202)).toMatchObject({ top: 442, left: 0 });
  expect(beside(170, 150)).toMatchObject({ top: 348, left: 570 });
});

it('doesn’t cover the button that adds the product with the typed quantity', () => {
  const withStrip = (top: number, left = 300) =>
    panelPosition(fieldAt(top + 20, 600), 940, 600, { strip: { top, bottom: top + 120, left, right: 900 } });
  expect(withStrip(130)).toMatchObject({ top: 258, left: 600 });
  expect(withStrip(420)).toMatchObject({ top: 142, left: 600 });
  expect(withStrip(220)).toMatchObject({ top: 322, left: 40 });
  expect(withStrip(220, 90)).toMatchObject({ top: 322, left: 300 });
});

it('covers the strip of a field as wide as the window, because its keys must not get smaller', () => {
  const field = { ...fieldAt(280, 20), right: 920 };
  const strip = { ...field, top: field.top - 80, bottom: field.bottom + 80 };
  expect(panelPosition(field, 940, 600, { strip })).toEqual({ top: 328, left: 20, height: 270 });
});

it('never covers its field, and has keys large enough for fingers in any window that is at least 600 px high', () => {
  const someBox = (width: number, height: number) =>
    fc
      .tuple(
        fc.nat(height - 44),
        fc.nat(width - 60),
        fc.integer({ min: 60, max: width }),
        fc.integer({ min: 24, max: 44 }),
      )
      .map(([top, left, wide, high]) => ({ top, bottom: top + high, left, right: Math.min(width, left + wide) }));
  const scene = fc
    .record({ width: fc.integer({ min: 700, max: 1400 }), height: fc.integer({ min: 400, max: 900 }) })
    .chain(({ width, height }) =>
      fc.record({
        width: fc.constant(width),
        height: fc.constant(height),
        field: someBox(width, height),
        dialog: fc.option(someBox(width, height)),
        grown: fc.option(fc.nat(80)),
      }),
    );
  fc.assert(
    fc.property(scene, ({ width, height, field, dialog, grown }) => {
      const strip = grown === null ? undefined : { ...field, top: field.top - grown, bottom: field.bottom + grown };
      const panel = panelPosition(field, width, height, { dialog: dialog ?? undefined, strip });
      const beside = panel.left >= field.right || panel.left + 252 <= field.left;
      expect(beside || panel.top >= field.bottom || panel.top + panel.height <= field.top).toBe(true);
      expect(Math.min(panel.top, panel.left)).toBeGreaterThanOrEqual(0);
      expect(panel.top + panel.height).toBeLessThanOrEqual(height);
      if (height >= 600) expect(panel.height).toBe(270);
    }),
  );
});

it('takes the field’s name from the first text that has letters', () => {
  expect(fieldLabel([null, '', ' Monto recibido del cliente hoy '])).toBe('Monto recibido del clien');
  expect(fieldLabel([null, 'Monto (S/)', '0.00'])).toBe('Monto (S/)');
  expect(fieldLabel([null, undefined, '0.00'])).toBe('Número');
});
