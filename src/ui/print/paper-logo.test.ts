import { expect, test } from 'vitest';
import { aBlancoYNegro, logoConverter, sizeOnPaper } from './paper-logo';

test('a pixel turns black or white as it looks on white paper', () => {
  const shades = [
    [150, 150, 150, 255],
    [170, 170, 170, 255],
    [0, 0, 0, 0],
  ];
  const pixels = new Uint8ClampedArray(shades.flat());
  aBlancoYNegro(pixels);
  const black = [0, 0, 0, 255];
  const white = [255, 255, 255, 255];
  expect([...pixels]).toEqual([black, white, white].flat());
});

test('a logo fits its room and is never enlarged', () => {
  expect(sizeOnPaper(1000, 200)).toEqual({ width: 384, height: 77 });
  expect(sizeOnPaper(100, 400)).toEqual({ width: 48, height: 192 });
  expect(sizeOnPaper(200, 100)).toEqual({ width: 200, height: 100 });
});

test('a logo is converted once until the business changes it', async () => {
  const converted: string[] = [];
  const logoOf = logoConverter(async (source) => {
    converted.push(source);
    return source === 'broken' ? Promise.reject(new Error('No picture.')) : `${source} on paper`;
  });
  const shop = (logo: string) => ({ logoDelNegocio: async () => logo });
  expect(await Promise.all([logoOf(shop('old')), logoOf(shop('old'))])).toEqual(['old on paper', 'old on paper']);
  expect(await logoOf(shop('broken'))).toBeUndefined();
  expect(await logoOf(shop('broken'))).toBeUndefined();
  expect(converted).toEqual(['old', 'broken']);
  expect(await logoOf({ logoDelNegocio: () => Promise.reject(new Error('Sin conexión.')) })).toBeUndefined();
});
