import { expect, test } from 'vitest';
import { HUE, ICON_HUES, iconMarkup, MOSTRAL_ICONS, mostralHue } from './mostral-icons';
import { navIcon } from './nav-icons';

test('an alias draws its target but has no colour of its own', () => {
  expect(iconMarkup('cog')).toBe(iconMarkup('gear'));
  expect(mostralHue('gear')).toBe(HUE.slate);
  expect(mostralHue('cog')).toBe(HUE.indigo);
});

test('every coloured icon has a drawing', () => {
  expect(Object.keys(ICON_HUES).filter((name) => !(name in MOSTRAL_ICONS))).toEqual([]);
});

test.each(['', 'Cart', 'constructor', 'toString'])('the unknown name "%s" draws the defaults', (name) => {
  expect(iconMarkup(name)).toBe(iconMarkup('default'));
  expect(mostralHue(name)).toBe(HUE.indigo);
  expect(navIcon(name)).toBe(navIcon('tag'));
});
