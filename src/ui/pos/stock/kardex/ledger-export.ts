import { roundMoney, roundQuantity } from '../../../../core/domain/rounding';
import type { ProductLedgerView, ProductLedgerViewRow } from '../../../../core/types/inventory-views';
import { csvOf } from '../../../composables/download';
import { conceptoDeFila } from '../../../composables/latest-movements';
import { motivoEnPalabras } from '../../../composables/movement-text';

const TITLES = ['Fecha', 'Movimiento', 'Cantidad', 'Concepto', 'Almacén', 'Lote/Series', 'Motivo', 'Saldo'];
const VALUE_TITLES = ['Costo unit.', 'Valor', 'Saldo valor', 'Costo prom.'];

interface ExportedLedger extends Pick<ProductLedgerView, 'opening' | 'openingValue'> {
  rows: readonly ProductLedgerViewRow[];
  /** With costs. */
  valued: boolean;
  placeLabel: (locationId: string) => string;
  /** Empty where nobody is known. */
  workerName: (row: ProductLedgerViewRow) => string;
}

/** Of what lay there before the period; nothing is worth nothing. */
export const openingCost = ({ opening, openingValue }: Pick<ProductLedgerView, 'opening' | 'openingValue'>) =>
  opening > 0 ? roundMoney(openingValue / opening) : undefined;

/** The kardex for a spreadsheet: as it stands on the screen, with numbers that can be added up. */
export function ledgerFile({ rows, valued, placeLabel, workerName, ...before }: ExportedLedger) {
  const signed = ({ type }: ProductLedgerViewRow, figure: number) => (type === 'out' ? `-${figure}` : figure);
  const rounded = (cost: number | undefined) => (cost === undefined ? '' : roundQuantity(cost));
  const cells = rows.map((row) => [
    ...[row.effectiveAt, row.type, signed(row, row.quantity), conceptoDeFila(row), placeLabel(row.locationId)],
    row.serialNumbers?.length ? row.serialNumbers.join(' ') : row.lotCode,
    ...[motivoEnPalabras(row.reason), row.balanceAfter],
    ...(valued ? [rounded(row.unitCost), signed(row, row.value), row.balanceValue, rounded(row.balanceUnitCost)] : []),
    workerName(row),
  ]);
  const opening = [
    ...['', '', '', 'Saldo inicial', '', '', '', before.opening],
    ...(valued ? ['', '', before.openingValue, openingCost(before)?.toFixed(2)] : []),
    '',
  ];
  return csvOf([...TITLES, ...(valued ? VALUE_TITLES : []), 'Operador'], [...cells, opening]);
}
