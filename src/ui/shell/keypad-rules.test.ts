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

it.each([
  ['below the field', { top: 100, bottom: 140, left: 50 }, { top: 148, left: 50 }],
  ['above it near the lower edge', { top: 500, bottom: 540, left: 50 }, { top: 192, left: 50 }],
  ['inside the window to the right', { top: 100, bottom: 140, left: 990 }, { top: 148, left: 740 }],
])('stands %s', (_, field, position) => {
  expect(panelPosition(field, 1000, 600)).toEqual(position);
});

it('stands beside a dialog, unless it would cover what is typed there', () => {
  const field = { top: 300, bottom: 340, left: 570 };
  expect(panelPosition(field, 1180, 720, { dialog: { top: 170, bottom: 660, left: 298 } })).toEqual({
    top: 170,
    left: 38,
  });
  expect(panelPosition(field, 1180, 720, { dialog: { top: 500, bottom: 660, left: 202 } })).toEqual({
    top: 412,
    left: 0,
  });
  expect(panelPosition(field, 1180, 720, { dialog: { top: 170, bottom: 660, left: 150 } })).toEqual({
    top: 348,
    left: 570,
  });
});

it('leaves the button in sight that adds what the number is for', () => {
  const field = (top: number) => ({ top, bottom: top + 40, left: 600 });
  const strip = (top: number, left = 300) => ({ top, bottom: top + 120, left });
  expect(panelPosition(field(150), 940, 600, { strip: strip(130) })).toEqual({ top: 258, left: 600 });
  expect(panelPosition(field(440), 940, 600, { strip: strip(420) })).toEqual({ top: 112, left: 600 });
  expect(panelPosition(field(240), 940, 600, { strip: strip(220) })).toEqual({ top: 292, left: 40 });
  expect(panelPosition(field(240), 940, 600, { strip: strip(220, 90) })).toEqual({ top: 292, left: 300 });
});

it('stays in a window too low for both', () => {
  expect(panelPosition({ top: 180, bottom: 220, left: 0 }, 1000, 400)).toEqual({ top: 92, left: 8 });
  expect(panelPosition({ top: 100, bottom: 140, left: 0 }, 1000, 250)).toEqual({ top: 8, left: 8 });
});

it('names the field by what it has', () => {
  expect(fieldLabel([null, '', ' Monto recibido del cliente hoy '])).toBe('Monto recibido del clien');
  expect(fieldLabel([null, '', undefined])).toBe('Número');
});
