import { expect, it } from 'vitest';
import { logoSize, refusedLogo } from './logo';

it.each([
  [1024, 512, 256, 128],
  [100, 40, 100, 40],
  [1, 2000, 1, 256],
])('a picture of %i × %i is stored with %i × %i', (width, height, storedWidth, storedHeight) => {
  expect(logoSize(width, height)).toEqual({ width: storedWidth, height: storedHeight });
});

it.each([
  ['logo.png', 'image/png', undefined],
  ['logo.txt', 'text/plain', 'Elige un archivo de imagen.'],
  ['logo.heic', '', 'Elige un archivo de imagen.'],
  ['LOGO.HEIC', 'image/heic', 'El formato HEIC no es compatible. Convierte el logo a PNG o JPG.'],
  ['LOGO.HEIF', 'image/png', 'El formato HEIC no es compatible. Convierte el logo a PNG o JPG.'],
])('the reason why a file "%s" of type "%s" is refused', (name, type, text) => {
  expect(refusedLogo({ name, type })).toBe(text);
});
