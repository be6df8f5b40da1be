import { expect, test } from 'vitest';
import { AdvancedUnitPolicy, PresentationUnitPolicy, SimpleUnitPolicy } from './unit-policies';

const [simple, presentation, advanced] = [
  new SimpleUnitPolicy(),
  new PresentationUnitPolicy(),
  new AdvancedUnitPolicy(),
];

test.each([
  [simple, { unitCode: 'box', baseUnitCode: 'unit', conversionFactor: 12 }, ['box', 'box', 1]],
  [presentation, { unitCode: 'box', baseUnitCode: '  ' }, ['box', 'box', 1]],
  [presentation, { unitCode: 'box', baseUnitCode: ' unit ', conversionFactor: 12 }, ['box', 'unit', 12]],
  [advanced, { unitCode: 'box', baseUnitCode: 'unit', conversionFactor: 12 }, ['box', 'unit', 12]],
])('$mode normalises $1', (policy, item, [unitCode, baseUnitCode, conversionFactor]) => {
  expect(policy.normalizeItem(item)).toEqual({ unitCode, baseUnitCode, conversionFactor });
});

test.each([
  [simple, { unitCode: '  ' }, 'Falta la unidad.'],
  [presentation, { unitCode: 'box', conversionFactor: 0 }, 'Conversion factor tiene que ser mayor a cero.'],
  [advanced, { unitCode: 'box', conversionFactor: 0 }, 'El modo avanzado necesita la unidad base.'],
  [
    advanced,
    { unitCode: 'box', baseUnitCode: 'unit', conversionFactor: 0 },
    'El modo avanzado necesita el factor de conversión.',
  ],
  [
    advanced,
    { unitCode: 'box', baseUnitCode: 'unit', conversionFactor: -2 },
    'Conversion factor tiene que ser mayor a cero.',
  ],
])('$mode refuses $1', (policy, item, message) => {
  expect(() => policy.normalizeItem(item)).toThrow(message);
});
