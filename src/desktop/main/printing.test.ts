import { expect, test } from 'vitest';
import { cleanFileName } from './printing';

test.each([
  ['Boleta B001/00012: *copia*', 'Boleta B001-00012- -copia-'],
  ['  \t ', 'Comprobante'],
  ['x'.repeat(200), 'x'.repeat(120)],
])('the proposed name for "%s"', (name, proposed) => expect(cleanFileName(name)).toBe(proposed));
