import { beforeEach, expect, test } from 'vitest';
import type { PrintApi, PrintResult } from '../../core/types/desktop-bridge';
import { promptCancel, promptConfirm, usePromptState } from '../composables/usePrompt';
import { printHtmlDoc, savePdfDoc } from './print-html';

let answer: PrintResult;
const asked: unknown[][] = [];
const api: Pick<PrintApi, 'printHtml' | 'savePdf' | 'showInFolder'> = {
  printHtml: async (...args) => {
    asked.push(args);
    return answer;
  },
  savePdf: async () => answer,
  showInFolder: async (path) => asked.push([path]) > 0,
};
Object.assign(globalThis, { printApi: api });
const dialog = usePromptState();

beforeEach(() => {
  promptCancel();
  asked.length = 0;
});

test('a ticket is printed without options, an A4 sheet names its paper', async () => {
  answer = { ok: true };
  expect(await printHtmlDoc('<p>')).toBe(true);
  expect(await printHtmlDoc('<p>', 'a4')).toBe(true);
  expect(asked).toEqual([['<p>'], ['<p>', { papel: 'a4' }]]);
});

test.each([
  [undefined, 'error desconocido'],
  ['documento vacío', 'documento vacío'],
  ['Print job CANCELLED', undefined],
])('if printing fails with the reason %s, the user reads %s', async (reason, told) => {
  answer = { ok: false, reason };
  expect(await printHtmlDoc('<p>')).toBe(false);
  expect(dialog.open ? [dialog.title, dialog.message] : undefined).toEqual(told && ['No se pudo imprimir', told]);
});

test('a saved PDF is announced by its name and can be shown in its folder', async () => {
  answer = { ok: true, path: 'C:\\Users\\Ana\\Downloads\\Boleta B001-00000012.pdf' };
  const saved = savePdfDoc('<p>', 'Boleta B001-00000012');
  await expect.poll(() => dialog.open).toBe(true);
  expect(dialog.message).toContain('«Boleta B001-00000012.pdf»');
  promptConfirm();
  expect(await saved).toBe(true);
  expect(asked).toEqual([[answer.path]]);

  answer = { ok: false, cancelado: true };
  expect(await savePdfDoc('<p>', 'x')).toBe(false);
  expect(dialog.open).toBe(false);
  answer = { ok: true };
  expect(await savePdfDoc('<p>', 'x')).toBe(false);
  expect(dialog.title).toBe('No se pudo guardar el PDF');
});
