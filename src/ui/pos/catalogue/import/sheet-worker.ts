import { planImport } from '../../../../core/domain/catalogue/import-planning';
import type { ExistingProduct } from '../../../../core/types/product-import';
import type { SheetAnswer, SheetQuestion } from './sheet-questions';
import { type ProductSheet, readProductSheet, writeSheet } from './sheet-reading';

/*
 * Reads a spreadsheet and plans its import beside the window: 50,000 rows take seconds, in which somebody may be selling.
 */

/** Taken over by the window in a few milliseconds. */
const ROWS_AT_ONCE = 500;

/** In a row they would keep the window as busy as all at once. */
const pause = () => new Promise((resolve) => setTimeout(resolve, 4));

let sheet: ProductSheet = { otherSheets: [], titles: [], records: [] };
const existingBySku = new Map<string, ExistingProduct>();

const tell = (answer: SheetAnswer) => postMessage(answer);

async function answer(question: SheetQuestion): Promise<void> {
  if (question.ask === 'read') {
    sheet = await readProductSheet(new Uint8Array(await question.file.arrayBuffer()));
    const { name: sheetName, otherSheets, records } = sheet;
    tell({ is: 'read', rows: records.length, sheetName, otherSheets });
  } else if (question.ask === 'write') {
    tell({ is: 'written', file: writeSheet(question.name, question.rows) });
  } else if (question.ask === 'know') {
    if (question.first) existingBySku.clear();
    for (const [sku, product] of question.products) existingBySku.set(sku, product);
    tell({ is: 'known' });
  } else {
    const { rows, ...plan } = planImport(sheet.records, sheet.titles, { ...question.context, existingBySku });
    for (let from = 0; from < rows.length; from += ROWS_AT_ONCE) {
      tell({ is: 'rows', rows: rows.slice(from, from + ROWS_AT_ONCE) });
      await pause();
    }
    tell({ is: 'planned', plan });
  }
}

addEventListener('message', ({ data }: MessageEvent<SheetQuestion>) => {
  answer(data).catch((failure: unknown) =>
    tell({ is: 'failed', text: failure instanceof Error ? failure.message : String(failure) }),
  );
});
